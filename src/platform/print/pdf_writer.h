// Writes a PDF from front to back. What is complete leaves at once, so the number of pages costs no memory.
//
//   %PDF-1.4
//   N 0 obj VALUE endobj   in the order in which things end: contents and pages, pictures, patterns; then
//                          the fonts, the list of pages, the information and the catalogue
//   xref                   where each object begins
//   trailer
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/print/pdf_font.h"
#include "platform/print/whole_file.h"

struct libdeflate_compressor;

namespace vr {

void appendNumber(std::string& to, double value, int decimals = 2);  // as short as it can be: 12, .5, -3.25
void appendHex(std::string& to, uint32_t value, int digits);
void appendHex(std::string& to, std::u16string_view units);  // <0041>
std::string pdfText(std::string_view text);                  // for people, as the value of an entry
std::string reference(int number);                           // 12 0 R

class PdfWriter {
 public:
  using Sink = std::function<void(std::string_view)>;  // takes the next bytes of the PDF
  explicit PdfWriter(Sink);
  explicit PdfWriter(WholeFile&);
  ~PdfWriter();

  int newNumber();  // Reserves the number of an object that is written later.
  void writeObject(int number, std::string_view value);
  // The entries go into the stream's dictionary. The data are packed, unless the entries name the filter that
  // did it.
  void writeStream(int number, std::string_view entries, std::string_view data);
  // The number of what is written once, however often it is asked for; 0: the caller writes it and notes its
  // number.
  int& known(std::string_view key);

  PdfFont& font(const FontFace&);
  // Width and height are in points. `resources` holds the entries of the page's resource dictionary, and
  // `entries` further ones of the page's own.
  void addPage(double width, double height, std::string_view resources, std::string_view content,
               std::string_view entries = {});
  // Answers 0 or errno. Whether the bytes arrived, only the sink knows.
  [[nodiscard]] int finish(std::string_view title);

 private:
  using Packer = std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)>;
  void write(std::string_view bytes) {
    sink_(bytes);
    size_ += bytes.size();
  }
  void begin(int number);
  std::string_view pack(Packer&, std::string_view);
  void writePacked(int number, std::string_view entries, std::string_view data);

  const Sink sink_;
  uint64_t size_ = 0;
  std::vector<uint64_t> offsets_{0};  // by object number; there is no object 0
  std::vector<int> pages_;
  std::map<std::string, int, std::less<>> known_;
  std::map<const FontFace*, std::unique_ptr<PdfFont>> fonts_;
  Packer quick_, thorough_;
  std::string packed_;
  int pageList_;
};

}  // namespace vr
