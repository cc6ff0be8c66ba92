#include "plugins/export/k7mxls/workbook.h"

#include <fcntl.h>
#include <locale.h>
#include <unistd.h>
#include <xlsxwriter.h>

#include <cmath>
#include <cstdio>
#include <sstream>
#include <utility>

#include "framework/base/rounding.h"
#include "model/enums.h"
#include "platform/base/enum_size.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/print/printer.h"
#include "plugins/export/common/drawn_picture.h"
#include "plugins/export/common/failure.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/common/sheet_units.h"

namespace vr {
namespace {

constexpr size_t kMostCharacters = 32'767;  // in a cell
constexpr size_t kMostLooks = 60'000;       // a file can hold few more
constexpr uint32_t kMostLinks = 65'530;     // in a sheet
constexpr double kUsualWidth = 8.43;        // of a column, in characters

// Twips that are lost to the cell's value. Programs take 9 to 13 pixels.
int32_t indentOf(const CellLook& look) {
  return look.isIndented ? 200 : 0;
}

// Colours of the report have red in the lowest byte. For the library 0 is no colour, and black has a number
// of its own.
lxw_color_t sheetColour(uint32_t colour) {
  const lxw_color_t turned = (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
  return turned ? turned : lxw_color_t(LXW_COLOR_BLACK);
}

// By VRLineStyle, and by VRAlignment.
constexpr uint8_t kBorders[] = {LXW_BORDER_NONE, LXW_BORDER_THIN, LXW_BORDER_DOUBLE, LXW_BORDER_DASHED,
                                LXW_BORDER_DOTTED};
constexpr uint8_t kAlignments[] = {LXW_ALIGN_NONE, LXW_ALIGN_LEFT, LXW_ALIGN_CENTER, LXW_ALIGN_RIGHT,
                                   LXW_ALIGN_JUSTIFY};
static_assert(std::size(kBorders) == enumSize<VRLineStyle>() &&
              std::size(kAlignments) == enumSize<VRAlignment>());

template <size_t count>
uint8_t among(const uint8_t (&values)[count], size_t index) {
  return values[index < count ? index : 0];
}

// The library writes numbers as the process does, and a program may have chosen a locale with decimal commas,
// which no spreadsheet reads. It writes a row when the next one begins, or when the book is finished.
class DecimalPoints {
 public:
  DecimalPoints() {
    static const locale_t withPoints = newlocale(LC_ALL_MASK, "C", nullptr);
    before_ = uselocale(withPoints);
  }
  ~DecimalPoints() { uselocale(before_); }
  DecimalPoints(const DecimalPoints&) = delete;

 private:
  locale_t before_;  // of this thread
};

constexpr int32_t kHighestRow = 409 * kTwipsPerPoint;  // Spreadsheets allow no more.

double pointsOfRow(int32_t twips) {
  return double(std::min(twips, kHighestRow)) / kTwipsPerPoint;
}

// Spreadsheets read "_x0041_" as "A", unless the first underscore is a code itself: "_x005F_x0041_".
constexpr std::string_view kUnderscore = "_x005F";
bool beginsWithCode(std::string_view text) {
  return text.size() > kUnderscore.size() && text.starts_with("_x") && text[kUnderscore.size()] == '_' &&
         text.substr(2, 4).find_first_not_of("0123456789ABCDEFabcdef") == text.npos;
}

// Lines in cells end in LF alone. Other control characters would make the file unreadable.
std::string textForCell(std::string_view text) {
  std::string cell;
  size_t characters = 0;
  for (size_t at = 0; at < text.size();) {
    if (text[at] == '_' && beginsWithCode(text.substr(at))) {
      cell += kUnderscore;
      characters += kUnderscore.size();
    }
    char32_t c = nextCharacter(text, at);
    if (c == '\r' && text.substr(at).starts_with('\n')) continue;
    if (c == '\r') c = '\n';
    if (c < ' ' && c != '\n' && c != '\t') c = ' ';
    appendCharacter(cell, characterForXml(c));
    if (++characters > kMostCharacters) refuseLongText(text, kMostCharacters);
  }
  return cell;
}

}  // namespace

Workbook::Workbook(const std::string& path, const std::string& folderForParts)
    : folderForParts_(folderForParts) {
  std::string folder = folderForParts;  // The library wants to write into the text, and copies it.
  lxw_workbook_options options{};
  options.constant_memory = 1;
  options.tmpdir = folder.data();
  options.use_zip64 = 1;
  book_ = workbook_new_opt(path.c_str(), &options);
  if (!book_) throw std::bad_alloc();
}

// The library closes the temporary files of its sheets only when it finishes the book.
Workbook::~Workbook() {
  if (!book_) return;
  lxw_worksheet* sheet;
  LXW_FOREACH_WORKSHEET(sheet, book_)
  if (std::FILE* const rows = std::exchange(sheet->optimize_tmpfile, nullptr)) fclose(rows);
  lxw_workbook_free(book_);
}

void Workbook::check(int error) const {
  if (error == LXW_ERROR_MEMORY_MALLOC_FAILED) throw std::bad_alloc();
  if (error == LXW_ERROR_ZIP_FILE_OPERATION) throw ExportFailure(kExportDiskFull);
  if (error == LXW_ERROR_WORKSHEET_INDEX_OUT_OF_RANGE) refuseColumnsBeyond(LXW_COL_MAX);
  if (error != LXW_NO_ERROR) throw ExportFailure(std::string(lxw_strerror(lxw_error(error))));
}

void Workbook::widen(uint16_t column, double characters) {
  double& width = widths_[column];
  if (characters <= width) return;
  width = characters;
  if (current_) check(worksheet_set_column(current_, column, column, characters, nullptr));
}

void Workbook::selectFont(const CellLook& look) {
  if (std::exchange(measured_, &look) == &look) return;
  measuring_.SelectFont({.height = -std::max(look.height, 1),
                         .weight = look.bold ? 700 : 400,
                         .italic = look.italic,
                         .faceName = look.face});
}

// Null where nothing is measured: for a cell without a format, and for one whose text is turned.
const CellLook* Workbook::lookForMeasuring(const lxw_format* format) const {
  const auto known = looks_.find(format);
  return known == looks_.end() || known->second->rotation ? nullptr : known->second;
}

void Workbook::widenFor(std::string_view shown, uint16_t column, const lxw_format* format, double widest) {
  constexpr double kSpare = 1.05;  // for fonts that are not quite the same elsewhere
  const CellLook* look = lookForMeasuring(format);
  if (!look) return;
  selectFont(*look);
  widths_.try_emplace(column, kUsualWidth);
  std::string text(shown);
  if (text.find(look->number.symbol) == text.npos) text += look->number.symbol;
  // Programs of other regions have longer words for the halves of the day, as a German one "nachm." for "PM".
  if (look->number.code.find("AM/PM") != std::string::npos) text += "achm";
  const double needed = measuring_.GetTextExtent(text).cx * kSpare + indentOf(*look);
  widen(column, std::min(needed / kTwipsPerCharacter, widest));
}

int32_t Workbook::widthOf(uint16_t column) const {
  const auto width = widths_.find(column);
  return int32_t((width == widths_.end() ? kUsualWidth : width->second) * kTwipsPerCharacter);
}

// A text that begins at the left reaches over empty cells.
bool Workbook::isCut(std::string_view text, uint16_t column, const TextRoom& room, const CellLook& look) {
  selectFont(look);
  const int32_t needed = measuring_.GetTextExtent(text).cx + indentOf(look);
  auto [last, width] = spanFor(column, room, &look);
  while (look.alignment <= vrLeftAlign && width < needed && last < room.lastColumn) width += widthOf(++last);
  return width < needed;
}

lxw_format* Workbook::formatForLabel(std::string_view text, uint16_t column, lxw_format* format,
                                     const TextRoom& room, bool widens) {
  constexpr double kWidestWord = 24;  // characters
  const CellLook* look = lookForMeasuring(format);
  if (!look || look->wraps || !isCut(text, column, room, *look)) return format;
  std::istringstream words{std::string(text)};
  for (std::string word; widens && words >> word;) widenFor(word, column, format, kWidestWord);
  return isCut(text, column, room, *look) ? wrapping(format) : format;
}

// A little more than it takes here, as fonts differ. Words that are wider than the column are broken.
int32_t Workbook::heightOf(std::string_view text, int32_t width, const CellLook& look) {
  constexpr double kUsed = 0.95, kSpare = 1.15;
  selectFont(look);
  Rect box{0, 0, int32_t(width * kUsed), 0};
  return int32_t(measuring_.DrawText(text, box, DT_CALCRECT | DT_WORDBREAK | DT_EDITCONTROL | DT_NOPREFIX) *
                 kSpare);
}

// Sheets know the kinds of paper by the same numbers as printers, but fewer.
void Workbook::choosePaper() {
  constexpr int32_t kSame = 30, kLastKnown = 68;  // twips, and the number of a kind of paper
  const Size upright{std::min(paper.cx, paper.cy), std::max(paper.cx, paper.cy)};
  for (const PaperForm& form : paperForms())
    if (form.id <= kLastKnown && std::abs(form.twips.cx - upright.cx) <= kSame &&
        std::abs(form.twips.cy - upright.cy) <= kSame) {
      worksheet_set_paper(current_, uint8_t(form.id));
      break;
    }
  if (paper.cx > paper.cy) worksheet_set_landscape(current_);
}

void Workbook::beginSheet() {
  current_ = workbook_add_worksheet(book_, nullptr);
  if (!current_) throw std::bad_alloc();
  links_ = 0;
  choosePaper();
  if (fitsPaper) worksheet_fit_to_pages(current_, /*width=*/1, /*height=*/0);
  for (const auto& [column, characters] : widths_)
    check(worksheet_set_column(current_, column, column, characters, nullptr));
}

// The library does not look whether its temporary files are whole.
void Workbook::endSheet() {
  std::FILE* const rows = current_->optimize_tmpfile;
  if (fflush(rows) || ferror(rows)) throw ExportFailure(kExportDiskFull);
  longestSheet_ = std::max<int64_t>(longestSheet_, ftell(rows));
}

// When the library finishes the book, it copies the rows of each sheet into another temporary file, and does
// not notice a full disk. So the room is tried before.
void Workbook::expectRoom() const {
  constexpr int64_t kOtherParts = 1 << 20;
  const std::string path = folderForParts_ + "/room";
  const int file = open(path.c_str(), O_CREAT | O_WRONLY | O_CLOEXEC, 0600);
  const bool hasRoom = file >= 0 && !posix_fallocate(file, 0, longestSheet_ + kOtherParts);
  close(file);
  unlink(path.c_str());
  if (!hasRoom) throw ExportFailure(kExportDiskFull);
}

void Workbook::beginRow() {
  if (current_) row_ += 1 + std::exchange(rowsBelowPicture_, 0);
  if (row_ >= LXW_ROW_MAX) {
    endSheet();
    current_ = nullptr;
    ++sheet_;
    row_ = 0;
  }
  if (!current_) beginSheet();
  hasPicture_ = false;
  height_ = 0;
}

void Workbook::setHeight(int32_t twips) {
  if (twips <= height_) return;
  const DecimalPoints inFile;
  height_ = twips;
  check(worksheet_set_row(current_, row_, pointsOfRow(twips), nullptr));
  if (hasPicture_) keepHeight();
}

// The library writes the address into the cell, where the value takes its place. One that is too long for a
// sheet is left out.
void Workbook::addLink(uint16_t column, lxw_format* format) {
  const std::string address = std::exchange(link_, {});
  if (address.empty() || links_ == kMostLinks) return;
  const lxw_error error = worksheet_write_url(current_, row_, column, address.c_str(), format);
  if (error == LXW_ERROR_WORKSHEET_MAX_URL_LENGTH_EXCEEDED) return;
  check(error);
  ++links_;
}

bool Workbook::hasNumberFormat(const lxw_format* format) const {
  const auto known = looks_.find(format);
  return known != looks_.end() && !known->second->number.code.empty();
}

double Workbook::rounded(double value, const lxw_format* format) const {
  const auto known = looks_.find(format);
  if (known == looks_.end() || !known->second->number.roundedTo || !std::isfinite(value)) return value;
  const double magnitude =
      roundedHundredths(toHundredths(std::fabs(value)), *known->second->number.roundedTo) / 100;
  return value < 0 && magnitude ? -magnitude : magnitude;
}

// A sheet would show "-0" where pages have "0".
lxw_format* Workbook::formatOfNumber(double value, lxw_format* format) {
  const auto known = looks_.find(format);
  if (value == 0 || known == looks_.end() ||
      (std::fabs(value) >= known->second->number.shownFrom && rounded(value, format) != 0))
    return format;
  CellLook look = *known->second;
  look.number = {look.number.codeForZeros};
  return formatOf(look);
}

void Workbook::number(uint16_t column, double value, lxw_format* format) {
  if (!std::isfinite(value)) return;
  const DecimalPoints inFile;
  const double shown = rounded(value, format);
  format = formatOfNumber(value, format);
  addLink(column, format);
  check(worksheet_write_number(current_, row_, column, shown, format));
}
void Workbook::boolean(uint16_t column, bool value, lxw_format* format) {
  const DecimalPoints inFile;
  addLink(column, format);
  check(worksheet_write_boolean(current_, row_, column, value, format));
}
void Workbook::text(uint16_t column, std::string_view text, lxw_format* format, const TextRoom& room) {
  const DecimalPoints inFile;
  addLink(column, format);
  const std::string shown = textForCell(text);
  const CellLook* const look = lookForMeasuring(format);
  const Span span = spanFor(column, room, look);
  check(span.last == column
            ? worksheet_write_string(current_, row_, column, shown.c_str(), format)
            : worksheet_merge_range(current_, row_, column, row_, span.last, shown.c_str(), format));
  // Some programs draw further lines over the next row, unless this one has a height of its own.
  if (shown.find('\n') != shown.npos) setHeight(kUsualHeight + 1);
  if (!look) return;
  if (!look->wraps) return fillBehind(shown, column, room, *look);
  const int32_t lineWidth = std::max(span.width - indentOf(*look), int32_t(kTwipsPerCharacter));
  const int32_t height = heightOf(shown, lineWidth, *look);
  if (height > kUsualHeight) setHeight(height);
}

// What reaches over the next cells takes its background along, as white letters would be white on white
// there.
void Workbook::fillBehind(std::string_view text, uint16_t column, const TextRoom& room,
                          const CellLook& look) {
  constexpr double kSpare = 1.05;  // for fonts that are not quite the same elsewhere
  if (look.background == kNoColour || look.alignment > vrLeftAlign || column >= room.lastColumn) return;
  selectFont(look);
  const int32_t needed = int32_t(measuring_.GetTextExtent(text).cx * kSpare) + indentOf(look);
  lxw_format* const format = formatOf({.background = look.background});
  for (int32_t width = widthOf(column); width < needed && column < room.lastColumn; width += widthOf(column))
    blank(++column, format);
}

// A text that begins at the left and doesn't wrap reaches over empty cells by itself.
Workbook::Span Workbook::spanFor(uint16_t column, const TextRoom& room, const CellLook* look) const {
  constexpr int32_t kNoMatter = 60;  // twips
  Span span{column, widthOf(column)};
  if (!look || (!look->wraps && look->alignment <= vrLeftAlign)) return span;
  while (span.width + kNoMatter < room.width && span.last < room.lastColumn)
    span.width += widthOf(++span.last);
  return span;
}

void Workbook::blank(uint16_t column, lxw_format* format) {
  const DecimalPoints inFile;
  check(worksheet_write_blank(current_, row_, column, format));
}
void Workbook::formula(uint16_t column, const std::string& formula, double result, lxw_format* format) {
  const DecimalPoints inFile;
  const double shown = rounded(result, format);
  format = formatOfNumber(result, format);
  addLink(column, format);
  check(worksheet_write_formula_num(current_, row_, column, formula.c_str(), format, shown));
}

// The library finds the cell in which a picture ends, but forgets the rows that it has written. So it gets
// this one a second time, to keep.
void Workbook::keepHeight() {
  current_->optimize = false;
  const lxw_error error = worksheet_set_row(current_, row_, pointsOfRow(height_), nullptr);
  current_->optimize = true;
  check(error);
}

// All kinds of files become PNG. Its resolution would count too, so it is that of a sheet.
void Workbook::picture(uint16_t column, const ExportPicture& picture) {
  std::optional<Bitmap> bitmap = bitmapOf(picture);
  if (!bitmap) return;
  bitmap->dpiX = bitmap->dpiY = kScreenDpi;
  const std::string png = writePng(*bitmap);
  setHeight(picture.height);
  keepHeight();
  hasPicture_ = true;
  lxw_image_options options{};
  options.x_scale = double(picture.width) / kTwipsPerPixel / bitmap->width();
  options.y_scale = double(picture.height) / kTwipsPerPixel / bitmap->height();
  const lxw_error error = worksheet_insert_image_buffer_opt(
      current_, row_, column, reinterpret_cast<const unsigned char*>(png.data()), png.size(), &options);
  // The library measures it in a temporary file, of which a full disk leaves out a part or all.
  if (error == LXW_ERROR_IMAGE_DIMENSIONS || error == LXW_ERROR_CREATING_TMPFILE)
    throw ExportFailure(kExportDiskFull);
  check(error);
  // A picture that is higher than a row can be would hide the values below.
  const int32_t below = std::max(picture.height - kHighestRow, 0);
  rowsBelowPicture_ = std::max(rowsBelowPicture_, uint32_t((below + kUsualHeight - 1) / kUsualHeight));
}

lxw_format* Workbook::formatOf(const CellLook& look) {
  if (const auto known = formats_.find(look); known != formats_.end()) return known->second;
  if (formats_.size() >= kMostLooks) return nullptr;
  lxw_format* format = workbook_add_format(book_);
  if (!format) throw std::bad_alloc();
  // The library would cut longer ones.
  if (!look.number.code.empty() && look.number.code.size() < LXW_FORMAT_FIELD_LEN)
    format_set_num_format(format, look.number.code.c_str());
  if (!look.face.empty() && look.face.size() < LXW_FORMAT_FIELD_LEN)
    format_set_font_name(format, look.face.c_str());
  if (look.height > 0) format_set_font_size(format, double(look.height) / kTwipsPerPoint);
  if (look.bold) format_set_bold(format);
  if (look.italic) format_set_italic(format);
  if (look.underline) format_set_underline(format, LXW_UNDERLINE_SINGLE);
  if (look.strikeout) format_set_font_strikeout(format);
  if (look.colour) format_set_font_color(format, sheetColour(look.colour));
  if (look.background != kNoColour) {
    format_set_pattern(format, LXW_PATTERN_SOLID);
    format_set_bg_color(format, sheetColour(look.background));
  }
  format_set_left(format, among(kBorders, look.left));
  format_set_right(format, among(kBorders, look.right));
  format_set_top(format, among(kBorders, look.top));
  format_set_bottom(format, among(kBorders, look.bottom));
  format_set_align(format, among(kAlignments, look.alignment));
  format_set_align(format, LXW_ALIGN_VERTICAL_TOP);
  if (look.rotation) format_set_rotation(format, look.rotation == 270 ? -90 : 90);
  if (look.isIndented) format_set_indent(format, 1);
  if (look.wraps) format_set_text_wrap(format);
  looks_[format] = &formats_.emplace(look, format).first->first;
  return format;
}

lxw_format* Workbook::wrapping(lxw_format* format) {
  const auto known = looks_.find(format);
  if (known == looks_.end() || known->second->wraps) return format;
  CellLook look = *known->second;
  look.wraps = true;
  return formatOf(look);
}

// A file without a sheet is invalid.
void Workbook::finish() {
  const DecimalPoints inFile;
  if (!current_) beginSheet();
  endSheet();
  expectRoom();
  check(workbook_close(std::exchange(book_, nullptr)));
}

std::string cellName(uint32_t row, uint16_t column) {
  char name[LXW_MAX_CELL_NAME_LENGTH];
  lxw_rowcol_to_cell(name, row, column);
  return name;
}

}  // namespace vr
