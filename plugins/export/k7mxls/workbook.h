// A spreadsheet file that grows row by row, and keeps only the current one in memory. A full sheet goes on in
// the next.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "output/export/export_api.h"
#include "platform/draw/dc.h"
#include "plugins/export/k7mxls/cell_formats.h"

struct lxw_format;
struct lxw_workbook;
struct lxw_worksheet;

namespace vr {

inline constexpr uint32_t kNoColour = 0xFFFFFFFF;
inline constexpr int32_t kUsualHeight = 300;  // twips, of a row
inline constexpr double kWidestColumn = 255;  // characters
inline constexpr uint16_t kLastSheetColumn = 16'383;

// How a cell looks.
struct CellLook {
  CellFormat number;  // also of a date
  std::string face;
  int32_t height = 0;  // twips
  bool bold = false, italic = false, underline = false, strikeout = false;
  uint32_t colour = 0, background = kNoColour;       // 0x00BBGGRR; the latter may be none
  uint8_t left = 0, right = 0, top = 0, bottom = 0;  // as in ExportBorderInfo
  uint16_t alignment = 0;                            // a VRAlignment
  int32_t rotation = 0;                              // degrees: 0, 90 or 270
  bool isIndented = false;                           // only at the left
  bool wraps = false;
  auto operator<=>(const CellLook&) const = default;
};

// A text that would be broken or cut in a narrow column takes columns behind it, too, as far as they are
// free.
struct TextRoom {
  int32_t width = 0;        // twips, on the page
  uint16_t lastColumn = 0;  // that is free
};

class Workbook {
 public:
  // The folder takes the sheets as temporary files, until `finish` makes the book of them.
  Workbook(const std::string& path, const std::string& folderForParts);
  ~Workbook();
  Workbook(const Workbook&) = delete;

  bool fitsPaper = false;                          // All columns are printed side by side.
  Size paper;                                      // twips, as it is turned; none: the printer's own
  void widen(uint16_t column, double characters);  // to at least that, from this sheet on

  // The same for a number or a date that looks so. Sheets show "###" where one is wider than its column.
  void widenFor(std::string_view shown, uint16_t column, const lxw_format*, double widest = kWidestColumn);

  // Formats are known by the look, and live as long as this.
  lxw_format* formatOf(const CellLook&);
  lxw_format* wrapping(lxw_format*);  // the same look, with lines that end where they do in the text
  // The format in which a heading or a name shows all its words: where its row has no room, it goes on in
  // further lines. `widens`: the column gets as wide as its longest word, within reason.
  lxw_format* formatForLabel(std::string_view, uint16_t column, lxw_format*, const TextRoom&, bool widens);

  bool hasNumberFormat(const lxw_format*) const;
  double rounded(double, const lxw_format*) const;  // as pages show the number in this format

  // ---- Cells of the current row. Sheets and rows count from 0.
  void beginRow();
  void setHeight(int32_t twips);  // at least
  void number(uint16_t column, double, lxw_format*);
  void boolean(uint16_t column, bool, lxw_format*);
  // Never a formula. Where it wraps, the row becomes as high; not all programs see to that themselves.
  void text(uint16_t column, std::string_view, lxw_format*, const TextRoom& = {});
  void blank(uint16_t column, lxw_format*);
  void formula(uint16_t column, const std::string&, double result, lxw_format*);
  // Makes the row as high. One that is higher than a row can be leaves the next ones empty.
  void picture(uint16_t column, const ExportPicture&);
  // The value that is written next opens it, if it is not empty.
  void linkNext(std::string address) { link_ = std::move(address); }

  uint32_t sheet() const { return sheet_; }
  uint32_t row() const { return row_; }
  uint32_t nextRow() const { return current_ ? row_ + 1 : 0; }

  void finish();

 private:
  struct Span {  // the columns of a text
    uint16_t last;
    int32_t width;  // twips, of all
  };

  void beginSheet();
  void endSheet();
  void expectRoom() const;
  void choosePaper();
  void keepHeight();
  const CellLook* lookForMeasuring(const lxw_format*) const;
  int32_t widthOf(uint16_t column) const;
  Span spanFor(uint16_t column, const TextRoom&, const CellLook*) const;
  bool isCut(std::string_view, uint16_t column, const TextRoom&, const CellLook&);
  void fillBehind(std::string_view, uint16_t column, const TextRoom&, const CellLook&);
  int32_t heightOf(std::string_view text, int32_t width, const CellLook&);
  void selectFont(const CellLook&);
  void addLink(uint16_t column, lxw_format*);
  lxw_format* formatOfNumber(double, lxw_format*);
  void check(int error) const;

  const std::string folderForParts_;
  int64_t longestSheet_ = 0;          // bytes
  lxw_workbook* book_ = nullptr;      // until finish, which frees it
  lxw_worksheet* current_ = nullptr;  // null before the first row
  uint32_t sheet_ = 0, row_ = 0;
  int32_t height_ = 0;             // of the current row, if it has been set
  uint32_t rowsBelowPicture_ = 0;  // that stay empty behind the current one
  bool hasPicture_ = false;        // in the current row
  std::string link_;
  uint32_t links_ = 0;  // in the current sheet
  std::map<uint16_t, double> widths_;
  std::map<CellLook, lxw_format*> formats_;
  std::unordered_map<const lxw_format*, const CellLook*> looks_;
  CDC measuring_ = CDC::forMeasuring(1440);
  const CellLook* measured_ = nullptr;  // whose font is selected
};

std::string cellName(uint32_t row, uint16_t column);  // "C5"

}  // namespace vr
