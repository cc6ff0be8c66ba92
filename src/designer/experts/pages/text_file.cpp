#include "designer/experts/pages/text_file.h"

#include "platform/base/text.h"
#include "platform/system/file.h"

namespace vr {

ErrorCode ReadTextFile(const std::string& path, std::string& text) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  constexpr uint64_t kLongestFile = 64 << 20;
  return guarded([&]() -> ErrorCode {
    CFile file(path, CFile::modeRead | CFile::shareDenyNone);
    if (file.GetLength() > kLongestFile) return QMSetError(error::memoryFull);
    std::string bytes(size_t(file.GetLength()), '\0');
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    if (!isValidText(bytes))
      bytes = fromCodePage(bytes);
    else if (bytes.starts_with(kByteOrderMark))
      bytes.erase(0, kByteOrderMark.size());
    text = std::move(bytes);
    return 0;
  });
}

}  // namespace vr
