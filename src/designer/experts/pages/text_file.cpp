#include "designer/experts/pages/text_file.h"

#include "platform/base/text.h"
#include "platform/system/file.h"

namespace vr {

ErrorCode ReadTextFile(const std::string& path, std::string& text) {
  constexpr uint64_t kLongestFile = 64 << 20;
  return guarded([&]() -> ErrorCode {
    CFile file(path, CFile::modeRead | CFile::shareDenyNone);
    if (file.GetLength() > kLongestFile) return QMSetError(error::memoryFull);
    std::string bytes(size_t(file.GetLength()), '\0');
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    text = textOfFile(bytes);
    return 0;
  });
}

}  // namespace vr
