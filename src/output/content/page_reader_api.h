// Formatted pages for those who know no report: viewers and libraries of export formats. They get a page as a
// stream of bytes, which readPage turns into plain records.
//
//   PageContent page;
//   if (auto e = readPage(bytes, page)) return e;
//   drawPage(page, dc);
//
// Lengths are twips. All places count from the top left corner of the printable area of the page.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/block.h"
#include "platform/base/error.h"
#include "platform/base/types.h"

namespace vr {

class CDC;

inline constexpr Color kTransparent{0xFFFFFFFF};

struct PageFont {
  std::string face;
  int32_t size = 0;  // the height of the characters
  uint16_t weight = 400;
  bool italic = false, underline = false, strikeout = false;
  uint8_t charSet = 1, pitchAndFamily = 0;  // as in a LOGFONT, where 1 is the default character set
  Color colour{};
  bool operator==(const PageFont&) const = default;
};

struct PageBorder {
  int32_t left = 0, right = 0, top = 0, bottom = 0;  // each a VRLineStyle
  Color colour{}, background = kTransparent;
  int32_t lineWidth = 0;
  int32_t fillStyle = 1;  // 0 none, 1 solid; 2 to 7 hatched
  // Of the lines: 0 around the content, 1 inside, 2 around, each side with the room of the opposite one.
  int32_t placement = 0;
  bool keepsGap = false, dropShadow = false;  // The gap is that between the content and the lines.
  Size corner;                                // the ellipse of a rounded frame
  bool operator==(const PageBorder&) const = default;
};

// A piece of a line in one font, without tabs.
struct PageText {
  int32_t x = 0, width = 0;
  uint16_t font = 0;  // in PageContent::fonts
  std::string text;
  bool rightToLeft = false;
  std::string number;  // that does not fit; the text is "####" then
  // Texts that run from right to left stand in another order than one reads them, which is that of these
  // numbers. Equal ones are read from left to right.
  uint32_t place = 0;
  // The width of the cell in whose middle a spaced letter stands, and whose end is that of the text.
  int32_t cellWidth = 0;
  uint32_t tabs = 0;  // before it in the line

  // Where the text or its cell begins.
  int64_t left() const { return cellWidth ? end() - cellWidth : x; }
  int64_t end() const { return int64_t(x) + width; }
};

struct PageLine {
  int32_t baseline = 0;
  std::vector<PageText> texts;  // from left to right
};

// A line or a box of the design, which may run through several sections.
struct DrawnShape {
  Rect rect;
  int32_t border = -1;
  bool openTop = false, openBottom = false;
};

struct PageSheet;

struct PageObject {
  enum class Kind : uint8_t {
    Field,
    Text,
    Graphic,
    Picture,
    Chart,
    Map,
    Subreport,
    LinkToSubreport,
    PlaceHolder
  };

  Kind kind = Kind::Field;
  std::string name;   // of the report object
  std::string field;  // what it shows: "Orders.Amount", "@Total"
  Rect rect;
  bool shown = true;    // false: a hidden field, which a page has only for clients that ask for them
  int32_t border = -1;  // in PageContent::borders, or -1
  bool openTop = false, openBottom = false;  // the border is open where a page break cuts the object
  std::string toolTip, link;                 // where a click leads

  // The lines lie in textBox as it was before it was turned by 0, 90 or 270 degrees (QMRotation).
  std::vector<PageLine> lines;
  Rect textBox;
  uint16_t rotation = 0;

  int32_t picture = -1;              // in PageContent::pictures, or -1
  std::vector<PageSheet> subreport;  // one, if another report is shown in its place
  std::string titleOfTab;            // for the pages of a subreport, if its author gave one
};

struct PageSection {
  enum Kind : uint8_t {
    GroupHeader = 1,
    GroupFooter = 2,
    ReportHeader = 4,
    ReportFooter = 8,
    PageHeader = 0x10,
    PageFooter = 0x20,
    Details = 0x40,  // and all sections of subreports
  };
  Kind kind = Details;
  bool underlaysFollowing = false;
  std::string name;
  int32_t group = -1;  // in PageContent::groups, for a header or a footer
  Rect rect;
  Color background = kTransparent;
  std::vector<PageObject> objects;  // in drawing order
};

struct PageSheet {
  std::vector<DrawnShape> boxes, lines;
  std::vector<PageSection> sections;
  std::vector<DrawnShape> gridLines;  // over the objects, whose colours would hide them
};

struct PageGroup {
  std::vector<uint32_t> path;  // its number among its siblings, from the outermost level
  std::string name;
};

// How a viewer begins to show a report: with a percentage, or with one of these.
enum StartingZoom : int16_t { kFitWidth = -2, kFitPage = -1 };

struct PageContent : PageSheet {
  uint32_t number = 0, pagesSoFar = 0;
  bool isLast = false, lastIsKnown = false;
  int32_t width = 0;  // of the content, which may go over several sheets
  Size printable;     // of one sheet
  int32_t leftMargin = 0, topMargin = 0, rightMargin = 0, bottomMargin = 0;
  int16_t startingZoom = 0;  // 0: it is not told
  std::vector<PageFont> fonts;
  std::vector<PageBorder> borders;
  std::vector<PageGroup> groups;
  std::vector<Block> pictures;  // packed bitmaps; or enhanced metafiles, for who asks for kPageVectors
};

// Unknown records are skipped. Bytes that are damaged or cut short answer an error, and leave what was read.
ErrorCode readPage(std::string_view bytes, PageContent&);

// How a border lies around an object, for formats that have borders of their own.
struct PageFrame {
  struct Side {
    int32_t style = 0;  // a VRLineStyle
    int32_t width = 0;  // of all its lines, with the gap between two
  };
  Rect rect;  // The lines run along its edges, inside.
  Side left, top, right, bottom;
  int32_t shadow = 0;  // How far it reaches beyond them, to the right and below.
};
PageFrame frameOf(const PageBorder&, const Rect& content, bool openTop = false, bool openBottom = false);

// Draws with the page's printable area at the origin of the context, whose units are those of its device.
void drawPage(const PageContent&, CDC&);

}  // namespace vr
