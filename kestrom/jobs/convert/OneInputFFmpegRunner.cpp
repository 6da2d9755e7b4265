#include "kestrom/jobs/convert/OneInputFFmpegRunner.h"

namespace duzevuzuve {

void OneInputFFmpegRunner::threadLoopInternal() {
    resetTaskDur();
    const auto refuse = [this](const std::string& text) { reporter.fail(text); };
    if (!desc_) return refuse("input invalid");
    if (desc_->inputs.size() != 1) return refuse("input num != 1");
    if (copies_) desc_->inputs[0].checkHeader();
    const int64_t total = desc_->checkInputs();
    if (total < 1) return refuse("input invalid");
    const auto table = std::make_shared<CmdTable>();
    if (const std::string error = makeCmd_(*desc_, *table); !error.empty()) return refuse(error);

    const auto length = int64_t(double(total) / speed_);
    addTaskDur(length);
    if (runCmdTable(table, length)) reporter.complete();
}

}  // namespace duzevuzuve
