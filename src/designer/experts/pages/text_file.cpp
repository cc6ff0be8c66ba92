/*
 * Reads a file as bytes and converts them in one go. The result is assigned last, so a failed read
 * leaves `text` as it was.
 */
#include "designer/experts/pages/text_file.h"

#include "platform/base/text.h"
#include "platform/system/file.h"

namespace vr {

ErrorCode ReadTextFile(const std::string& path, std::string& text) {
  return guarded([&]() -> ErrorCode {
    const std::optional<std::string> bytes = readWholeFile(path);
    if (!bytes) return QMSetError(error::memoryFull);  // The file is too large.
    text = textOfFile(*bytes);
    return 0;
  });
}

}  // namespace vr
