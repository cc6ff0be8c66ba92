// Our clipboard formats under the names that other programs on this system know.
//
//   CF_UNICODETEXT     text/plain, lines ending with "\n"
//   Rich Text Format   text/rtf
//   HTML Format        text/html
//   CF_DIB             image/png; others are read too
//   metafiles          image/x-emf, and as image/png for those who do not know it
//   FileName           text/uri-list, only read
//   others             application/vnd.vr.NAME, percent signs for all but letters, digits, "-" and "."
#pragma once
#include "platform/ole/ole.h"

namespace vr {

std::vector<std::string> mimeTypes(const DataObject&);  // what the data can be had as, the best first
std::string dataAs(const DataObject&, std::string_view mimeType);

// Data of another program: its types now, and what fetches one of them.
std::shared_ptr<DataObject> foreignData(std::function<std::vector<std::string>()> types,
                                        std::function<std::string(const std::string& mimeType)> fetch);
ClipFormat knownClipboardFormat(std::string_view name);  // 0: nobody has registered it

}  // namespace vr
