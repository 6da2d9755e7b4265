#include "kestrom/jobs/convert/OneInputFFmpegRunner.h"

namespace duzevuzuve {

void OneInputFFmpegRunner::threadLoopInternal() {
    resetTaskDur();
    if (convert()) reporter.complete();
}

bool OneInputFFmpegRunner::convert() {
    if (!desc_) return reporter.fail("input invalid");
    if (desc_->inputs.size() != 1) return reporter.fail("input num != 1");
    JobInput& input = desc_->inputs[0];
    if (copies_) input.checkHeader();
    const int64_t total = desc_->checkInputs();
    if (total < 1) return reporter.failInput("input invalid", input.path, input.whyEmpty());
    const auto table = std::make_shared<CmdTable>();
    if (!makeCmd_(*desc_, *table, reporter)) return false;

    const auto length = int64_t(double(total) / speed_);
    addTaskDur(length);
    return runCmdTable(table, length);
}

}  // namespace duzevuzuve
