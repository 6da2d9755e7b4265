#pragma once

#include <map>
#include <mutex>
#include <string>
#include <tuple>

#include "skia/core/SkFontMgr.h"
#include "skia/core/SkTypeface.h"

namespace platform {

// The typefaces that texts are drawn with: those of the machine, and those that the application
// brought along. Any thread. The machine takes milliseconds for each search, so answers are kept.
class FontCollection {
public:
    static FontCollection& shared();

    // See registerFontFile().
    std::string registerFile(const std::string& path);

    // By family or PostScript name, in the nearest style that there is; null for unknown names. An
    // empty name stands for the machine's default.
    sk_sp<SkTypeface> find(const std::string& name, SkFontStyle style);
    // The first typeface of a file; null when it holds none.
    sk_sp<SkTypeface> open(const std::string& path);
    // One that has the character; null when nobody has it. The language decides how characters look
    // that several scripts share.
    sk_sp<SkTypeface> findFor(int32_t codepoint, const std::string& language);

private:
    sk_sp<SkTypeface> findLocked(const std::string& name, SkFontStyle style);

    const sk_sp<SkFontMgr> machine_ = SkFontMgr::RefDefault();

    std::mutex mutex_;                                    // guards what follows
    std::map<std::string, std::string> registeredFiles_;  // the name of each one's first typeface
    std::multimap<std::string, sk_sp<SkTypeface>> registered_;
    std::map<std::tuple<std::string, int, int>, sk_sp<SkTypeface>> found_;
    std::map<std::string, sk_sp<SkTypeface>> opened_;
    std::map<std::pair<std::string, int32_t>, sk_sp<SkTypeface>> foundFor_;
};

}  // namespace platform
