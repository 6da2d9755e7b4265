/*
 * Guards the reading of a package's description: the text is read only after a walk through the
 * whole folder has found no symbolic link that leads out.
 */
#include "lumbrey/materials/InnerPath.h"

#include "lumbrey/utils/TextFile.h"

namespace lumbrey {

bool hasLinkOut(const std::string& folder) {
    namespace fs = std::filesystem;
    std::error_code unreadable;
    for (fs::recursive_directory_iterator
             entry(folder, fs::directory_options::skip_permission_denied, unreadable),
         end;
         entry != end; entry.increment(unreadable)) {
        if (!entry->is_symlink(unreadable)) continue;
        // relative() resolves links, so this is where the target lies: a link to a neighbour gives
        // its name, one to the parent gives "..". An empty result, as after an error, counts as
        // leading out.
        const fs::path inner = fs::relative(entry->path(), folder, unreadable);
        if (inner.empty() || *inner.begin() == "..") return true;
    }
    return false;
}

std::string readDescription(const std::string& folder, const std::string& name) {
    const std::string path = folder + "/" + name;
    std::error_code unreadable;
    return std::filesystem::exists(path, unreadable) && !hasLinkOut(folder) ? readText(path) : "";
}

}  // namespace lumbrey
