// What a form text leaves in the binary file beside it. It names the file, and in hexadecimal digits the byte
// at which the data begin:
//
//   Bindings        =   "SalesReport.dsx":0000
//
// The name of the data environment       A picture
//   unused   8 bytes                       unused   24 bytes
//   length   1 byte                        length   4 bytes
//   name     code page 1252                picture  a BMP or JPEG file
#pragma once
#include "designer/database/import/form_text.h"

namespace vr {

class RDTempFile;

struct DsrBinaryRef {
  // Of the file's name only the last part counts: the file lies beside the form file, and its letters may
  // have another case there. Answers nothing when the block has no such value.
  static std::optional<DsrBinaryRef> Parse(const DsrBlock&, std::string_view key,
                                           const std::string& formPath);

  std::optional<std::string> ReadTextBlob() const;  // Nothing when the file ends before the text does.
  // Makes the file and writes the picture there. Answers false when there is no whole picture.
  bool ExtractPicture(RDTempFile&) const;

  std::string path;
  std::optional<uint32_t> offset;

 private:
  std::optional<std::string> readAt(uint32_t relativeOffset, uint32_t count) const;
};

// The path of a file with this name in the folder of another one, where letter case does not count.
std::string DsrFileBeside(const std::string& formPath, std::string_view name);

}  // namespace vr
