#include "lumbrey/utils/TextFile.h"

#include <iconv.h>

#include <fstream>
#include <sstream>

namespace lumbrey {

std::string readText(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::ostringstream read;  // stays empty where the path is a folder
    read << file.rdbuf();
    std::string bytes = read.str();
    if (bytes.starts_with("\xEF\xBB\xBF")) return bytes.substr(3);
    if (!bytes.starts_with("\xFF\xFE") && !bytes.starts_with("\xFE\xFF")) return bytes;

    std::string text(bytes.size() * 2, '\0');
    char *from = bytes.data(), *to = text.data();
    size_t unread = bytes.size(), room = text.size();
    const iconv_t converter = iconv_open("UTF-8", "UTF-16");
    iconv(converter, &from, &unread, &to, &room);
    iconv_close(converter);
    text.resize(text.size() - room);
    return text;
}

}  // namespace lumbrey
