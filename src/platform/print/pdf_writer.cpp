/*
 * Builds a PDF as a stream of numbered objects and hands each piece to the sink at once, so
 * nothing already sent can be changed. newNumber reserves a number, begin notes in offsets_ where
 * its object starts, and writeObject or writePacked sends it. Pages leave through addPage as they
 * come, while the fonts and the page list, which are referred to by reserved numbers, wait for
 * finish. finish turns offsets_ into the closing table and must be the last call.
 */
#include "platform/print/pdf_writer.h"

#include <libdeflate.h>

#include <cerrno>
#include <charconv>
#include <cmath>
#include <ctime>
#include <utility>

#include "platform/base/guid.h"
#include "platform/base/text.h"

namespace vr {
namespace {

// The text of pages packs quickly to nearly the same size; pictures and fonts come once and are worth more
// time.
constexpr int kQuick = 1, kThorough = 6;
constexpr uint64_t kFarthest = 9'999'999'999;  // an offset has ten digits
constexpr std::string_view kProducer = "Vantrel Reports";

// "(D:20260131235959+01'00')"
std::string creationDate() {
  time_t seconds = time(nullptr);
  tm local{};
  localtime_r(&seconds, &local);
  char text[40];
  size_t length = strftime(text, sizeof text, "(D:%Y%m%d%H%M%S%z", &local);
  std::string date(text, length);
  // %z gives the zone as +0100, while a PDF date wants +01'00'.
  return date.insert(date.size() - 2, "'") + "')";
}

}  // namespace

// Counts in the smallest decimal unit, so no exponent can appear: with two decimals -3.25 becomes
// -325, then the sign, 3 and the rest 25. `decimals` must be 0 to 5, the range of kPowers.
void appendNumber(std::string& to, double value, int decimals) {
  constexpr double kMost = 1e9;  // beyond all pages
  constexpr int64_t kPowers[] = {1, 10, 100, 1000, 10000, 100000};
  int64_t unit = kPowers[decimals];
  // NaN and infinity become 0. The clamp keeps the product within 1e14, so it fits int64_t and the
  // digits fit `text`.
  int64_t scaled = std::isfinite(value) ? std::llround(std::clamp(value, -kMost, kMost) * double(unit)) : 0;
  char text[32], *end = text;
  // Tested after rounding, so -0.001 gives 0 and not -0.
  if (scaled < 0) {
    *end++ = '-';
    scaled = -scaled;
  }
  int64_t whole = scaled / unit, rest = scaled % unit;
  if (whole || !rest) end = std::to_chars(end, std::end(text), whole).ptr;
  if (rest) {
    *end++ = '.';
    // Ends when only zeros are left, but keeps those in between: for 3.05 the rest 5 gives first 5
    // / 10 = 0, then 5.
    for (; rest; rest %= unit) {
      unit /= 10;
      *end++ = char('0' + rest / unit);
    }
  }
  to.append(text, end);
}

void appendHex(std::string& to, uint32_t value, int digits) {
  while (digits--) to += "0123456789ABCDEF"[value >> 4 * digits & 15];
}

void appendHex(std::string& to, std::u16string_view units) {
  to += '<';
  for (char16_t unit : units) appendHex(to, unit, 4);
  to += '>';
}

std::string pdfText(std::string_view text) {
  std::string value;
  // Bytes from 128 on are caught whether char is signed or not. One of them turns the whole text
  // into UTF-16 after the mark FEFF: é gives <FEFF00E9>.
  if (std::any_of(text.begin(), text.end(), [](char c) { return c < ' ' || c > '~'; })) {
    appendHex(value, u"\uFEFF" + toUtf16(text));
    return value;
  }
  for (char c : text) {
    if (c == '(' || c == ')' || c == '\\') value += '\\';
    value += c;
  }
  return '(' + value + ')';
}

std::string reference(int number) {
  return std::to_string(number) + " 0 R";
}

PdfWriter::PdfWriter(WholeFile& file) : PdfWriter([&file](std::string_view bytes) { file.write(bytes); }) {}

PdfWriter::PdfWriter(Sink sink)
    : sink_(std::move(sink)),
      quick_(libdeflate_alloc_compressor(kQuick), libdeflate_free_compressor),
      thorough_(libdeflate_alloc_compressor(kThorough), libdeflate_free_compressor) {
  if (!quick_ || !thorough_) throw std::bad_alloc();
  write("%PDF-1.4\n%\xE2\xE3\xCF\xD3\n");  // the second line tells that bytes follow
  // Reserved first, because each page names the list as its parent before finish can write it.
  pageList_ = newNumber();
}
PdfWriter::~PdfWriter() = default;

int PdfWriter::newNumber() {
  offsets_.push_back(0);
  return int(offsets_.size()) - 1;
}

// Must precede the object's first byte, as size_ is its offset only at that moment.
void PdfWriter::begin(int number) {
  offsets_[size_t(number)] = size_;
  write(std::to_string(number) + " 0 obj\n");
}

void PdfWriter::writeObject(int number, std::string_view value) {
  begin(number);
  write(value);
  write("\nendobj\n");
}

// The answer points into packed_, so it lasts only until the next call.
std::string_view PdfWriter::pack(Packer& packer, std::string_view data) {
  packed_.resize(libdeflate_zlib_compress_bound(packer.get(), data.size()));
  return {packed_.data(),
          libdeflate_zlib_compress(packer.get(), data.data(), data.size(), packed_.data(), packed_.size())};
}

void PdfWriter::writePacked(int number, std::string_view entries, std::string_view data) {
  begin(number);
  write("<<" + std::string(entries) + "/Length " + std::to_string(data.size()) + ">>stream\n");
  write(data);
  write("\nendstream\nendobj\n");
}

void PdfWriter::writeStream(int number, std::string_view entries, std::string_view data) {
  if (entries.find("/Filter") != entries.npos) return writePacked(number, entries, data);
  writePacked(number, std::string(entries) + "/Filter/FlateDecode", pack(thorough_, data));
}

// The reference stays valid while other keys are added, so the caller may write further objects
// before noting the number.
int& PdfWriter::known(std::string_view key) {
  auto at = known_.find(key);
  return at != known_.end() ? at->second : known_[std::string(key)];
}

// Reserves the number at first use, so pages can name a font that only finish writes. The face's
// address is the key.
PdfFont& PdfWriter::font(const FontFace& face) {
  auto& font = fonts_[&face];
  if (!font) font = std::make_unique<PdfFont>(face, newNumber());
  return *font;
}

void PdfWriter::addPage(double width, double height, std::string_view resources, std::string_view content,
                        std::string_view entries) {
  int contents = newNumber(), page = newNumber();
  writePacked(contents, "/Filter/FlateDecode", pack(quick_, content));
  std::string value = "<</Type/Page/Parent " + reference(pageList_) + "/MediaBox[0 0 ";
  appendNumber(value, width);
  value += ' ';
  appendNumber(value, height);
  value.append("]/Resources<<").append(resources).append(">>/Contents ");
  writeObject(page, value.append(reference(contents)).append(entries).append(">>"));
  pages_.push_back(page);
}

int PdfWriter::finish(std::string_view title) {
  for (auto& [face, font] : fonts_)
    if (!font->write(*this)) return ENOMEM;
  std::string list = "<</Type/Pages/Count " + std::to_string(pages_.size()) + "/Kids[";
  for (int page : pages_) list += reference(page) + '\n';
  writeObject(pageList_, list + "]>>");
  int catalogue = newNumber(), information = newNumber();
  writeObject(catalogue, "<</Type/Catalog/Pages " + reference(pageList_) + ">>");
  writeObject(information, "<</Title" + pdfText(title) + "/Producer" + pdfText(kProducer) + "/CreationDate" +
                               creationDate() + ">>");

  uint64_t start = size_;
  if (start > kFarthest) return EFBIG;
  // Each entry must have exactly 20 bytes, hence the padding to ten digits and the space before
  // the line break. Every reserved number is listed as in use, so its object must have been
  // written by now.
  std::string table = "xref\n0 " + std::to_string(offsets_.size()) + "\n0000000000 65535 f \n";
  for (size_t i = 1; i < offsets_.size(); ++i) {
    std::string offset = std::to_string(offsets_[i]);
    table.append(10 - std::min<size_t>(offset.size(), 10), '0').append(offset).append(" 00000 n \n");
  }
  std::string id = guidText(newGuid());
  std::erase_if(id, [](char c) { return !isxdigit(uint8_t(c)); });
  write(table + "trailer\n<</Size " + std::to_string(offsets_.size()) + "/Root " + reference(catalogue) +
        "/Info " + reference(information) + "/ID[<" + id + "><" + id + ">]>>\nstartxref\n" +
        std::to_string(start) + "\n%%EOF\n");
  return 0;
}

}  // namespace vr
