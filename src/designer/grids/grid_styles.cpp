#include "designer/grids/grid_styles.h"

#include <array>

#include "framework/app/message.h"
#include "framework/base/user_language.h"
#include "framework/draw/font_manager.h"
#include "framework/draw/shared_gdi.h"
#include "framework/options/designer_options.h"
#include "text_ids.h"

namespace vr {
namespace {

using enum GridLineKind;

// ---- The look of one object

enum class Frame : uint8_t { None, Boxed, Underlined, Dotted };

// Without a face it keeps the font of new objects.
struct Look {
  const char* face = nullptr;
  uint8_t points = 0;
  bool bold = false, italic = false;
  Color text{};
  VRAlignment alignment = vrDefaultAlign;
  Color back = kNoColour;
  Frame frame = Frame::None;
  Color frameColour{};

  constexpr Look in(Color colour) const { return with(&Look::text, colour); }
  constexpr Look on(Color colour) const { return with(&Look::back, colour); }
  constexpr Look left() const { return with(&Look::alignment, vrLeftAlign); }
  constexpr Look centred() const { return with(&Look::alignment, vrHorCenterAlign); }
  constexpr Look right() const { return with(&Look::alignment, vrRightAlign); }
  constexpr Look framed(Frame kind, Color colour) const {
    return with(&Look::frame, kind).with(&Look::frameColour, colour);
  }

 private:
  template <class T>
  constexpr Look with(T Look::*member, T value) const {
    Look changed = *this;
    changed.*member = value;
    return changed;
  }
};

constexpr Look regular(const char* face, uint8_t points) {
  return {face, points};
}
constexpr Look bold(const char* face, uint8_t points) {
  return {face, points, true};
}
constexpr Look italic(const char* face, uint8_t points) {
  return {face, points, false, true};
}
constexpr Look boldItalic(const char* face, uint8_t points) {
  return {face, points, true, true};
}

constexpr char kArial[] = "Arial", kArialBlack[] = "Arial Black", kTimes[] = "Times New Roman",
               kVerdana[] = "Verdana";

// ---- The styles

struct HeadingLook {
  Look total, label;
};
// Of the grand total, which has no label, of the outermost group and of all others.
using HeadingLooks = std::array<HeadingLook, GridFormats::kClasses>;
using CellLooks = std::array<Look, GridFormats::kClasses * GridFormats::kClasses>;

struct LineChange {
  uint32_t kinds = 0;  // a bit for each
  bool drawn = true;
  Color colour{};
  int32_t width = 0;  // twips
};
template <class... Kind>
constexpr uint32_t lines(Kind... kinds) {
  return (... | (1u << unsigned(kinds)));
}

struct GroupColours {
  Color total = kNoColour, outermost = kNoColour, second = kNoColour;
};

struct GridStyle {
  bool cellMargins = true;
  PerAxis<bool> totalsFirst{};
  std::optional<int32_t> indent{};  // of row labels, in twips
  PerAxis<GroupColours> colours{};
  std::array<LineChange, 3> lines{};  // All others are drawn thin and black.
  PerAxis<HeadingLooks> headings{};
  CellLooks cells{};
};

constexpr int32_t kHalfInch = 720;
constexpr Color kWhite = rgb(255, 255, 255);

// Black on light colours, white on dark ones.
constexpr Color textOn(Color back) {
  const int brightness = 30 * redOf(back) + 59 * greenOf(back) + 11 * blueOf(back);
  return brightness < 110 * 100 ? kWhite : Color{};
}

constexpr GridStyle basic(Color total, Color outermost, Color second) {
  const Look onTotal = Look{}.in(textOn(total)).left().on(total), onOutermost = Look{}.in(textOn(outermost)),
             onSecond = Look{}.in(textOn(second));
  const HeadingLooks headings{
      {{onTotal, onTotal}, {onOutermost, onOutermost.centred()}, {onSecond, onSecond.right()}}};
  const Look sum = boldItalic(kArial, 10).in(textOn(total)),
             groupSum = boldItalic(kArial, 10).in(textOn(outermost)),
             subtotal = italic(kArial, 10).on(kWhite), group = bold(kArial, 10).on(kWhite),
             value = regular(kArial, 10).on(kWhite);
  return {.cellMargins = false,
          .indent = 0,
          .colours = {{total, outermost, second}, {total, outermost, second}},
          .lines = {{{lines(RowLabelsVertical, RowLabelsHorizontal, ColumnLabelsVertical,
                            ColumnLabelsHorizontal, CellsTotalVertical, ColumnLabelsTotalVertical,
                            CellsTotalHorizontal, RowLabelsTotalHorizontal),
                      false}}},
          .headings = {headings, headings},
          .cells = {sum, sum, subtotal, sum, groupSum, subtotal, group, group, value}};
}

constexpr GridStyle kStyles[kGridStyleCount] = {
    // Original
    {},
    // Basic - Blue, Indigo, Community Blue, Teal, Gold, Terra Cotta, Gray Scale
    basic(Color(0x808080), Color(0xFF0000), Color(0xC0C0C0)),
    basic(Color(0xBC7676), Color(0xD7ACAC), Color(0xF1E2E2)),
    basic(Color(0xB77B00), Color(0xCD8B00), Color(0xE1E0DF)),
    basic(Color(0xA0A50A), Color(0xC6CA0B), Color(0xE6E6C8)),
    basic(Color(0x53D7FD), Color(0x94E7FE), Color(0xA9EBFE)),
    basic(Color(0x565889), Color(0x7B7DAC), Color(0xB4B5CF)),
    basic(Color(0x808080), Color(0xC0C0C0), Color(0xE8E8E8)),
    // Silver Sage 1
    {.totalsFirst = {.rows = true},
     .indent = kHalfInch,
     .colours = {.rows = {.total = kWhite, .outermost = Color(0xB9D2C7)},
                 .columns = {.total = Color(0x94BCA9)}},
     .headings =
         {.rows = {{{regular(kArialBlack, 12).in(Color(0x2C4539)).left()},
                    {regular(kArial, 10).right(), regular(kArialBlack, 12).in(Color(0x2C4539)).left()},
                    {regular(kArial, 10).right(), regular(kArialBlack, 12).in(Color(0x52836A)).left()}}},
          .columns =
              {
                  {{regular(kArialBlack, 12).in(Color(0x2C4539)).centred()},
                   {regular(kArial, 10).right(), regular(kArialBlack, 12)
                                                     .in(Color(0x52836A))
                                                     .centred()
                                                     .framed(Frame::Boxed, Color(0x52836A))},
                   {regular(kArial, 10).right(), regular(kArialBlack, 12).in(Color(0x52836A)).centred()}}}},
     .cells = {boldItalic(kTimes, 12),
               boldItalic(kTimes, 11),
               italic(kTimes, 10),
               {},
               {},
               regular(kTimes, 10),
               {},
               {},
               regular(kTimes, 10)}},
    // Silver Sage 2
    {.cellMargins = false,
     .indent = 432,
     .colours = {.rows = {.outermost = Color(0x94BCA9)}},
     .lines = {{{lines(RowLabelsTop, RowLabelsBottom, ColumnLabelsTop, CellsBottom), true, Color(0x52836A),
                 40}}},
     .headings = {.rows = {{{regular(kArialBlack, 12)},
                            {regular(kArial, 10), regular(kArialBlack, 12)},
                            {regular(kArial, 10), regular(kArial, 10)}}},
                  .columns = {{{bold(kArialBlack, 14)
                                    .in(Color(0x52836A))
                                    .centred()
                                    .framed(Frame::Underlined, Color(0x2C4539))},
                               {regular(kArial, 10).centred(),
                                regular(kArialBlack, 12).centred().on(Color(0xB9D2C7))},
                               {regular(kArial, 10).centred(),
                                regular(kArialBlack, 12).centred().on(Color(0xB9D2C7))}}}},
     .cells = {boldItalic(kArial, 11), boldItalic(kArial, 10), boldItalic(kArial, 10), bold(kArial, 10),
               bold(kArial, 10), bold(kArial, 10), regular(kArial, 10), regular(kArial, 10),
               regular(kArial, 10)}},
    // Old Photograph
    {.indent = 288,
     .colours = {.rows = {.total = kWhite, .outermost = Color(0xC0C1CB)},
                 .columns = {.total = Color(0xB1B3BE)}},
     .lines = {{{lines(RowLabelsHorizontal), false, Color(0x400080), 20},
                {lines(RowLabelsTop, RowLabelsBottom, RowLabelsLeft, ColumnLabelsRight, CellsHorizontal,
                       CellsBottom, CellsRight, CellsTotalHorizontal, RowLabelsTotalHorizontal),
                 true, Color(0x400080), 20}}},
     .headings =
         {.rows = {{{bold(kVerdana, 14).in(Color(0x364E74))},
                    {italic(kVerdana, 12).in(Color(0x4D4E53)), bold(kVerdana, 12).in(Color(0x494241))},
                    {regular(kVerdana, 12).in(Color(0x4D4E53)), regular(kVerdana, 12).in(Color(0x494241))}}},
          .columns = {{{regular(kVerdana, 14).in(Color(0x364E74)).framed(Frame::Boxed, Color(0x7B7E8A))},
                       {regular(kVerdana, 12).in(Color(0x554848)),
                        regular(kVerdana, 20).in(Color(0x364E74)).framed(Frame::Boxed, Color(0x7B7E8A))},
                       {regular(kVerdana, 12).in(Color(0x554848)),
                        regular(kVerdana, 12).in(Color(0x554848))}}}},
     .cells = {boldItalic(kArial, 10), boldItalic(kArial, 10), bold(kArial, 10), regular(kArial, 10),
               italic(kArial, 10), regular(kArial, 10), regular(kArial, 10), italic(kArial, 10),
               regular(kArial, 10)}},
    // Sepia
    {.totalsFirst = {.rows = true},
     .indent = 288,
     .colours = {.rows = {.second = Color(0xC0C1CB)}, .columns = {.total = kWhite}},
     .lines = {{{lines(RowLabelsHorizontal, CellsHorizontal), false, Color(0x400080), 20},
                {lines(RowLabelsBottom, CellsBottom, CellsTotalHorizontal, RowLabelsTotalHorizontal), true,
                 Color(0x400080), 20},
                {lines(RowLabelsTop, RowLabelsLeft, RowLabelsRight, ColumnLabelsVertical,
                       ColumnLabelsHorizontal, ColumnLabelsTop, ColumnLabelsLeft, ColumnLabelsRight,
                       CellsVertical, CellsRight),
                 true, Color(0xB1B3BE), 20}}},
     .headings =
         {.rows = {{{boldItalic(kArial, 16).in(Color(0x364E74))},
                    {regular(kArial, 12).in(Color(0x5E6068)), bold(kArial, 14).in(Color(0x494241))},
                    {regular(kArial, 12).in(Color(0x5E6068)), regular(kArial, 12).in(Color(0x494241))}}},
          .columns = {{{boldItalic(kArial, 16).in(Color(0x364E74))},
                       {regular(kArial, 12).in(Color(0x5E6068)), bold(kArial, 14).in(Color(0x364E74))},
                       {regular(kArial, 12).in(Color(0x5E6068)), bold(kArial, 12).in(Color(0x5E6068))}}}},
     .cells = {boldItalic(kArial, 10), italic(kArial, 10), regular(kArial, 10), boldItalic(kArial, 10),
               regular(kArial, 10), regular(kArial, 10), regular(kArial, 10), regular(kArial, 10),
               regular(kArial, 10)}},
    // Honey Mustard
    {.totalsFirst = {.rows = true},
     .indent = kHalfInch,
     .colours = {.rows = {.total = kWhite, .outermost = Color(0x5AD1FE)}, .columns = {.total = kWhite}},
     .lines = {{{lines(RowLabelsRight, ColumnLabelsVertical, ColumnLabelsHorizontal, ColumnLabelsTop,
                       ColumnLabelsLeft, ColumnLabelsRight, CellsVertical, ColumnLabelsTotalVertical),
                 false}}},
     .headings = {.rows = {{{regular(kArialBlack, 12).in(Color(0x07BAFE)).left()},
                            {bold(kArial, 10).right(), regular(kArialBlack, 12).left()},
                            {bold(kArial, 10).right(), regular(kArialBlack, 12).in(Color(0x07BAFE)).left()}}},
                  .columns = {{{regular(kArialBlack, 12).in(Color(0x07BAFE)).centred()},
                               {bold(kArial, 10).right(), regular(kArialBlack, 12)
                                                              .in(Color(0x07BAFE))
                                                              .centred()
                                                              .framed(Frame::Boxed, Color(0x5AD1FE))},
                               {bold(kArial, 10).right(),
                                regular(kArialBlack, 12).in(Color(0x07BAFE)).centred()}}}},
     .cells = {bold(kTimes, 11),
               boldItalic(kTimes, 11),
               italic(kTimes, 10),
               {},
               {},
               regular(kTimes, 10),
               {},
               {},
               regular(kTimes, 10)}},
    // Dijon
    {.cellMargins = false,
     .totalsFirst = {.rows = true},
     .indent = 432,
     .colours = {.rows = {.outermost = Color(0x85DDFE)}},
     .lines = {{{lines(RowLabelsTop, RowLabelsBottom, ColumnLabelsTop, CellsBottom), true, Color(0x800000),
                 40}}},
     .headings = {.rows = {{{regular(kArialBlack, 12)},
                            {regular(kArial, 10), regular(kArialBlack, 12)},
                            {regular(kArial, 10), regular(kArial, 10)}}},
                  .columns = {{{regular(kArialBlack, 14)
                                    .in(Color(0x5AD1FE))
                                    .centred()
                                    .framed(Frame::Underlined, Color(0x800000))},
                               {regular(kArial, 10).centred(),
                                regular(kArialBlack, 12).centred().on(Color(0x85DDFE))},
                               {regular(kArial, 10).centred(), regular(kArialBlack, 12).centred()}}}},
     .cells = {boldItalic(kArial, 10).in(Color(0xBB0000)), boldItalic(kArial, 10).in(Color(0xBB0000)),
               boldItalic(kArial, 10).in(Color(0xBB0000)), boldItalic(kArial, 10).in(Color(0xBB0000)),
               bold(kArial, 10).in(Color(0xBB0000)), bold(kArial, 10).in(Color(0xBB0000)),
               italic(kArial, 10).in(Color(0xBB0000)), regular(kArial, 10).in(Color(0xBB0000)),
               regular(kArial, 10).in(Color(0xBB0000))}},
    // Beach Blue
    {.totalsFirst = {.rows = true},
     .indent = 288,
     .colours = {.columns = {.total = kWhite, .outermost = Color(0xFF9844)}},
     .lines = {{{lines(RowLabelsTop, RowLabelsBottom, RowLabelsLeft, ColumnLabelsTop, ColumnLabelsLeft,
                       ColumnLabelsRight, CellsBottom, CellsRight),
                 true, Color(0xFF9844), 40}}},
     .headings =
         {.rows = {{{bold(kVerdana, 14).in(Color(0xF06C00))},
                    {regular(kVerdana, 10).in(Color(0xF06C00)), bold(kVerdana, 12).in(Color(0xF06C00))},
                    {regular(kVerdana, 10).in(Color(0xF06C00)), bold(kVerdana, 10).in(Color(0xF06C00))}}},
          .columns = {{{bold(kVerdana, 14).in(Color(0xF06C00))},
                       {bold(kVerdana, 10).in(Color(0xFFE8D5)), bold(kVerdana, 14).in(Color(0xFFE8D5))},
                       {bold(kVerdana, 10).in(Color(0xF06C00)), bold(kVerdana, 12).in(Color(0xF06C00))}}}},
     .cells = {regular(kVerdana, 10), bold(kVerdana, 12).in(Color(0xFFE8D5)), regular(kVerdana, 10),
               regular(kVerdana, 10), bold(kVerdana, 12).in(Color(0xFFE8D5)), regular(kVerdana, 10),
               regular(kVerdana, 10), bold(kVerdana, 12).in(Color(0xFFE8D5)), regular(kVerdana, 10)}},
    // Grape Gelato
    {.cellMargins = false,
     .indent = 0,
     .colours = {.rows = {.total = Color(0xF596B8), .second = Color(0xFCDAE6)}},
     .headings = {.rows = {{{boldItalic(kTimes, 16)},
                            {boldItalic(kTimes, 10), bold(kTimes, 14)},
                            {boldItalic(kTimes, 10), bold(kTimes, 12)}}},
                  .columns = {{{boldItalic(kTimes, 16).left().on(Color(0xF596B8))},
                               {boldItalic(kTimes, 10).left().on(Color(0xF596B8)),
                                bold(kTimes, 14).left().on(Color(0xF596B8))},
                               {boldItalic(kTimes, 10).left().on(Color(0xF596B8)),
                                bold(kTimes, 12).left().on(Color(0xF596B8))}}}},
     .cells = {regular(kArial, 10).left(), regular(kArial, 10).left(), regular(kArial, 10).left(),
               regular(kArial, 10).left(), regular(kArial, 10).left(), regular(kArial, 10).left(),
               regular(kArial, 10).left(), bold(kArial, 10).left(), bold(kArial, 10).left()}},
    // Blue Jeans
    {.totalsFirst = {.rows = true},
     .indent = 288,
     .colours = {.columns = {.total = kWhite, .outermost = Color(0x7E4703)}},
     .lines = {{{lines(RowLabelsHorizontal, CellsHorizontal), false, Color(0x400080), 20},
                {lines(RowLabelsBottom, CellsBottom, CellsTotalHorizontal, RowLabelsTotalHorizontal), true,
                 Color(0x400080), 20}}},
     .headings =
         {.rows = {{{regular(kArialBlack, 12).in(Color(0x400080))},
                    {bold(kTimes, 10).in(Color(0x400080)), regular(kArialBlack, 10).in(Color(0x400080))},
                    {bold(kTimes, 10).in(Color(0x400080)), bold(kTimes, 12).in(Color(0x400080))}}},
          .columns = {{{regular(kArialBlack, 12).in(Color(0x400080))},
                       {bold(kTimes, 12).in(Color(0xFCEDDA)),
                        regular(kArialBlack, 12).in(Color(0xFCEDDA)).framed(Frame::Dotted, kWhite)},
                       {bold(kTimes, 10).in(Color(0x400080)), bold(kTimes, 12).in(Color(0x400080))}}}},
     .cells = {regular(kTimes, 10), regular(kTimes, 12).in(Color(0xFCEDDA)), regular(kTimes, 10),
               regular(kTimes, 10), regular(kTimes, 12).in(Color(0xFCEDDA)), regular(kTimes, 10),
               regular(kTimes, 10), regular(kTimes, 12).in(Color(0xFCEDDA)),
               bold(kTimes, 12).in(Color(0x400080))}},
    // Boarder Orange
    {.cellMargins = false,
     .indent = 0,
     .colours = {.rows = {.total = Color(0x3383FB), .second = Color(0x3383FB)}},
     .headings = {.rows = {{{bold(kVerdana, 16)},
                            {bold(kVerdana, 10), bold(kVerdana, 12).in(Color(0x156DFF))},
                            {bold(kVerdana, 10), bold(kVerdana, 10)}}},
                  .columns = {{{bold(kVerdana, 16).in(Color(0xD6E6FE)).left().on(Color(0x3383FB))},
                               {bold(kVerdana, 10).in(Color(0xD6E6FE)).left().on(Color(0x3383FB)),
                                bold(kVerdana, 12).in(Color(0xD6E6FE)).left().on(Color(0x3383FB))},
                               {bold(kVerdana, 10).in(Color(0xD6E6FE)).left().on(Color(0x3383FB)),
                                bold(kVerdana, 12).in(Color(0xD6E6FE)).left().on(Color(0x3383FB))}}}},
     .cells = {bold(kVerdana, 12).left(), regular(kVerdana, 10).left(), regular(kVerdana, 10).left(),
               regular(kVerdana, 10).left(), regular(kVerdana, 12).left(), regular(kVerdana, 12).left(),
               regular(kVerdana, 10).left(), regular(kVerdana, 10).left(), regular(kVerdana, 10).left()}},
};

// ---- Applying one

constexpr uint8_t kRomanFamily = 0x10, kSwissFamily = 0x20;

// On a Japanese system a style leaves the face alone.
FontCharFormat fontOf(const Look& look, LogicalFont* usual, FontManager& fonts) {
  FontKey key = usual ? usual->GetKey() : FontKey{};
  if (!look.face) return usual ? usual->GetCharFormat() : FontCharFormat{};
  const std::string_view face = look.face;
  if (!isUserLanguageJapanese())
    key = {.face = look.face,
           .family = uint8_t(face == kTimes ? kRomanFamily : kSwissFamily),
           .charSet = GetSharedDialogFontMetrics().charSet};
  key.size = look.points * kTwipsPerPoint;
  key.italic = look.italic;
  key.underline = key.strikeout = false;
  key.weight = look.bold ? kBoldFontWeight : kNormalFontWeight;
  LogicalFont* font = fonts.GetFont(key);
  if (!font) font = usual;
  return font ? font->GetCharFormat() : FontCharFormat{};
}

ObjectInGridFmtOptions formatOf(const Look& look, NewObjectFontSlot slot, FontManager& fonts) {
  ObjectInGridFmtOptions format{.fontColour = look.text,
                                .font = fontOf(look, GetNewObjectFont(fonts, slot), fonts),
                                .alignment = look.alignment};
  BorderValues& border = format.border;
  border.backColour = look.back;
  border.borderColour = look.frameColour;
  border.dropShadow = look.frame == Frame::Boxed;
  switch (look.frame) {
    case Frame::None: break;
    case Frame::Boxed: border.SetLineStyles(vrLSSingleLine); break;
    case Frame::Dotted: border.SetLineStyles(vrLSDotLine); break;
    case Frame::Underlined: border.bottomLineStyle = vrLSSingleLine; break;
  }
  return format;
}

GridFormats formatsOf(const GridStyle& style, FontManager& fonts) {
  GridFormats formats;
  for (Axis axis : kAxes)
    for (const HeadingLook& look : style.headings[axis])
      formats.headings[axis].push_back({true, true, formatOf(look.total, NewObjectFontSlot::Text, fonts),
                                        formatOf(look.label, NewObjectFontSlot::Field, fonts)});
  for (const Look& look : style.cells)
    formats.cells.push_back(formatOf(look, NewObjectFontSlot::SummaryField, fonts));
  return formats;
}

void setLines(RDGridLines& lines, const LineChange& change) {
  for (size_t i = 0; i < kGridLineKindCount; ++i) {
    if (!(change.kinds >> i & 1)) continue;
    const auto kind = GridLineKind(i);
    lines.SetDrawLine(kind, change.drawn);
    for (size_t k = 0; k < kGridLineKindCount; ++k)
      if (k == i || arePartners(kind, GridLineKind(k))) lines.SetLineColour(GridLineKind(k), change.colour);
    lines.SetLineWidth(kind, change.width);
    lines.SetLineStyle(kind, vrLSSingleLine);
  }
}

}  // namespace

std::string nameOfGridStyle(int style) {
  return resourceText(textId::gridStyles + uint32_t(style));
}

void applyGridStyle(int number, FontManager* fonts, VCrossTabDescription& grid) {
  if (number < 0 || number >= kGridStyleCount) return;
  const GridStyle& style = kStyles[number];
  grid.showCellMargins = style.cellMargins;
  grid.options.totalsFirst = style.totalsFirst;
  grid.options.indentRowLabels = style.indent.has_value();
  grid.options.rowLabelIndent = style.indent.value_or(kHalfInch);
  for (Axis axis : kAxes) {
    const GroupColours& colours = style.colours[axis];
    grid.grandTotalColour[axis] = colours.total;
    for (size_t i = 0; i < grid.groups[axis].size(); ++i)
      grid.groups[axis][i].colour = i == 0 ? colours.outermost : i == 1 ? colours.second : kNoColour;
  }
  setLines(grid.options.lines, {.kinds = (1u << kGridLineKindCount) - 1});
  for (const LineChange& change : style.lines) setLines(grid.options.lines, change);
  if (fonts) grid.formats = formatsOf(style, *fonts);
}

}  // namespace vr
