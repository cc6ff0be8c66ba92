/*
 * Resolves a form's reference to its binary file and reads data there that stand behind their own
 * length. Parse splits the value into a file name and an optional offset; ReadTextBlob and
 * ExtractPicture then fetch first the length and next the data through readAt. That method adds
 * their distances to the offset and opens the file anew for each read. Without an offset they
 * fail.
 */
#include "designer/database/import/companion_file.h"

#include <charconv>

#include "database/access/file_location.h"
#include "framework/base/path.h"
#include "framework/files/temp_file.h"
#include "platform/base/text.h"

namespace vr {
namespace {

constexpr uint32_t kNameLengthAt = 8, kPictureLengthAt = 24;
// How BMP and JPEG files begin.
constexpr std::string_view kPictureBeginnings[] = {"BM", "\xFF\xD8\xFF\xE0"};

bool beginsAsPicture(std::string_view bytes) {
  for (const std::string_view beginning : kPictureBeginnings)
    if (bytes.starts_with(beginning)) return true;
  return false;
}

}  // namespace

std::string DsrFileBeside(const std::string& formPath, std::string_view name) {
  return findStoredFile(fileNameOf(name), folderOf(QMFullPath(formPath)));
}

std::optional<DsrBinaryRef> DsrBinaryRef::Parse(const DsrBlock& block, std::string_view key,
                                                const std::string& formPath) {
  const auto found = block.values.find(key);
  if (found == block.values.end()) return {};
  const std::string_view value = found->second;
  const size_t quote = value.find('"'), lastQuote = value.rfind('"');
  // Without quotes both positions are npos, and with a single one they are equal, so only a pair
  // counts.
  const bool isQuoted = quote != lastQuote;
  size_t colon = value.rfind(':');
  if (isQuoted && colon < lastQuote) colon = value.npos;  // It belongs to the path.
  const std::string_view name =
      isQuoted ? value.substr(quote + 1, lastQuote - quote - 1) : value.substr(0, colon);
  if (fileNameOf(name).empty()) return {};

  DsrBinaryRef reference;
  reference.path = DsrFileBeside(formPath, name);
  if (colon != value.npos) {
    uint32_t offset = 0;
    // Reading stops at the first character that is no hexadecimal digit: ":01A4" gives 420.
    // Without digits the offset stays 0.
    std::from_chars(value.data() + colon + 1, value.data() + value.size(), offset, 16);
    reference.offset = offset;
  }
  return reference;
}

std::optional<std::string> DsrBinaryRef::readAt(uint32_t relativeOffset, uint32_t count) const {
  if (!offset) return {};
  try {
    CFile file(path, CFile::modeRead | CFile::shareDenyNone);
    const uint64_t start = uint64_t(*offset) + relativeOffset, length = file.GetLength();
    // The first test keeps the subtraction from wrapping. Both stand before the string is made, so
    // a damaged length cannot ask for 4 GB.
    if (start > length || count > length - start) return {};
    std::string bytes(count, 0);
    file.Seek(int64_t(start), CFile::begin);
    if (file.Read(bytes.data(), count) != count) return {};
    return bytes;
  } catch (const CFileException&) {
    return {};
  }
}

std::optional<std::string> DsrBinaryRef::ReadTextBlob() const {
  const auto length = readAt(kNameLengthAt, 1);
  if (!length) return {};
  // As a plain char, a length above 127 could be negative and become a huge count.
  const auto text = readAt(kNameLengthAt + 1, uint8_t(length->front()));
  return text ? std::optional(fromCodePage(*text)) : std::nullopt;
}

bool DsrBinaryRef::ExtractPicture(RDTempFile& file) const {
  const auto length = readAt(kPictureLengthAt, 4);
  if (!length) return false;
  uint32_t size = 0;
  // The lowest byte comes first: 10 02 00 00 is 0x210, or 528 bytes.
  for (size_t i = 0; i < length->size(); ++i) size |= uint32_t(uint8_t((*length)[i])) << 8 * i;
  const auto picture = readAt(kPictureLengthAt + 4, size);
  if (!picture || !beginsAsPicture(*picture)) return false;
  try {
    file.CreateTempFile("dsr");
    file.Write(picture->data(), picture->size());
    file.Close();
    return true;
  } catch (const CFileException&) {
    return false;
  }
}

}  // namespace vr
