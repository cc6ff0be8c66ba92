/*
 * Holds the built-in styles as a table of constants and applies one of them to the description of
 * a cross-tab or to the options of an OLAP grid. A style's number is its index in the table and
 * also its offset among the texts of names, so the two must keep the same order. Both overloads of
 * applyGridStyle look up the style, let applyLook set options, lines and formats, and then store
 * the background colours in the way their kind of grid keeps them. A number outside the table
 * leaves the grid as it is.
 */
#include "designer/grids/grid_styles.h"

#include <algorithm>
#include <array>

#include "framework/app/message.h"
#include "framework/base/user_language.h"
#include "framework/draw/brightness.h"
#include "framework/draw/font_manager.h"
#include "framework/draw/shared_gdi.h"
#include "framework/options/designer_options.h"
#include "text_ids.h"

namespace vr {
namespace {

using enum GridLineKind;

// ---- The look of one object

enum class Frame : uint8_t { None, Boxed, Underlined, Dotted };

// Colours are 0xBBGGRR here, as Color has them.
constexpr uint32_t kNone = uint32_t(kNoColour), kWhite = 0xFFFFFF, kBlack = 0;

// The look of one kind of objects. Without a face they keep the font of new objects.
struct Look {
  // Also decides whether the size, bold and italic count: fontOf ignores them where there is no
  // face, so Look{}.bold() would change nothing.
  const char* face = nullptr;
  uint8_t family = 0, points = 0;
  bool isBold = false, isItalic = false;
  uint32_t text = kBlack;
  VRAlignment alignment = vrDefaultAlign;
  // The background of the object itself. With kNone it has none, and the colours of groups and
  // totals are kept apart from it, in SideColours.
  uint32_t back = kNone;
  // One field for the kind of frame, so a look cannot be both boxed and underlined; the later call
  // in a chain wins.
  Frame frame = Frame::None;
  uint32_t frameColour = kBlack;

  // Returns a changed copy, which lets looks be built in chains at compile time. sum.in(kWhite)
  // leaves `sum` as it was, so one look can serve as the start of several.
  template <class T>
  constexpr Look with(T Look::*member, T value) const {
    Look changed = *this;
    changed.*member = value;
    return changed;
  }
  constexpr Look framed(Frame kind, uint32_t colour) const {
    return with(&Look::frame, kind).with(&Look::frameColour, colour);
  }

  // The methods from here on each set one property, or a frame with its colour, and may be chained
  // in any order. Where two set the same property, as left() and right() do, the last one holds.
  constexpr Look bold() const { return with(&Look::isBold, true); }
  constexpr Look italic() const { return with(&Look::isItalic, true); }
  constexpr Look in(uint32_t colour) const { return with(&Look::text, colour); }
  constexpr Look left() const { return with(&Look::alignment, vrLeftAlign); }
  constexpr Look centred() const { return with(&Look::alignment, vrHorCenterAlign); }
  constexpr Look right() const { return with(&Look::alignment, vrRightAlign); }
  constexpr Look on(uint32_t colour) const { return with(&Look::back, colour); }
  constexpr Look boxed(uint32_t colour) const { return framed(Frame::Boxed, colour); }
  constexpr Look underlined(uint32_t colour) const { return framed(Frame::Underlined, colour); }
  constexpr Look dotted(uint32_t colour) const { return framed(Frame::Dotted, colour); }
};

// These are the values of FF_ROMAN and FF_SWISS in Windows, by which it picks a similar font, with
// or without serifs, if the face is not installed.
constexpr uint8_t kRomanFamily = 0x10, kSwissFamily = 0x20;

// The three values fill the first three fields of Look by position, so the order of those fields
// matters here and in the functions below. The rest keep their defaults: black text, no background
// and no frame.
constexpr Look arial(uint8_t points) {
  return {"Arial", kSwissFamily, points};
}
constexpr Look arialBlack(uint8_t points) {
  return {"Arial Black", kSwissFamily, points};
}
constexpr Look times(uint8_t points) {
  return {"Times New Roman", kRomanFamily, points};
}
constexpr Look verdana(uint8_t points) {
  return {"Verdana", kSwissFamily, points};
}

// ---- The styles

struct SideColours {
  // The backgrounds of the grand total, of the first group and of the second. Groups further in
  // get no colour.
  uint32_t total = kNone, outermost = kNone, second = kNone;
};
// The labels of groups, and the word "Total" beside or below them.
struct SideLooks {
  // formatsOf pairs these into three headings: the grand total, the outermost group with its
  // total, and the inner groups with theirs.
  Look grandTotal, outermost, outermostTotal, inner, innerTotal;
};
// Three for each class of rows: those of the grand total, of the outermost group, and of all others. In each
// the columns have the same order.
using CellLooks = std::array<Look, GridFormats::kClasses * GridFormats::kClasses>;

// One change to several kinds of lines at once. With the defaults it draws them black and thin,
// which is how applyLook resets the lines before a style's own changes.
struct LineChange {
  uint32_t kinds = 0;  // a bit for each
  bool drawn = true;
  uint32_t colour = kBlack;
  int32_t width = 0;  // twips
};
// Sets the bit of each kind given: kinds with the values 0 and 3 make 1 | 8 = 9. At least one kind
// is needed, since a fold over `|` has no value for an empty list, and values must stay below 32
// to fit.
template <class... Kind>
constexpr uint32_t lines(Kind... kinds) {
  return (... | (1u << unsigned(kinds)));
}

// The defaults are a style in themselves: an entry of empty braces in the table has cell margins,
// no indent, no colours, thin black lines and the usual fonts.
struct GridStyle {
  bool cellMargins = true;
  PerAxis<bool> totalsFirst{};
  // Empty and 0 differ: empty turns the indenting of row labels off, while 0 turns it on with a
  // width of nothing.
  std::optional<int32_t> indent{};  // of row labels, in twips
  PerAxis<SideColours> colours{};
  // Applied in this order, so a later entry overrides an earlier one where they touch the same
  // kind. Entries that a style doesn't fill have no bits set and change nothing.
  std::array<LineChange, 3> lines{};  // All others are drawn thin and black.
  PerAxis<SideLooks> headings{};
  // The class of the row counts first: with three classes, index 5 is row class 1 and column class
  // 2, a cell of the outermost row group below an inner column group.
  CellLooks cells{};
};

// A twip is 1/1440 inch, so 720 of them make half an inch.
constexpr int32_t kHalfInch = 720;

// Black on light colours, white on dark ones.
constexpr uint32_t textOn(uint32_t back) {
  return brightnessOf(Color(back)) < 110 ? kWhite : kBlack;
}

// Builds a plain style from three colours, used alike for rows and columns. Text colours follow
// from the backgrounds through textOn, so a new style of this sort needs no more than its three
// colours.
constexpr GridStyle basic(uint32_t total, uint32_t outermost, uint32_t second) {
  const SideColours colours{total, outermost, second};
  // Without a face these labels keep the usual font for new objects; the style sets just their
  // colour and alignment.
  const Look onOutermost = Look{}.in(textOn(outermost)), onSecond = Look{}.in(textOn(second));
  const SideLooks headings{.grandTotal = Look{}.in(textOn(total)).left().on(total),
                           .outermost = onOutermost.centred(),
                           .outermostTotal = onOutermost,
                           .inner = onSecond.right(),
                           .innerTotal = onSecond};
  // Sums have no background of their own, unlike values, which are white. The text colour of a sum
  // is therefore chosen for the colour of the total or group to which it belongs.
  const Look sum = arial(10).bold().italic(), value = arial(10).on(kWhite);
  const Look onTotal = sum.in(textOn(total));
  // Hides the inner lines of the labels and the lines at totals; those not named stay thin and
  // black. In the cells, the grand total's look takes the first row and column except where they
  // meet the inner groups: there the values are italic in the first two rows and bold in the last.
  return {.cellMargins = false,
          .indent = 0,
          .colours = {colours, colours},
          .lines = {{{lines(RowLabelsVertical, RowLabelsHorizontal, ColumnLabelsVertical,
                            ColumnLabelsHorizontal, CellsTotalVertical, ColumnLabelsTotalVertical,
                            CellsTotalHorizontal, RowLabelsTotalHorizontal),
                      false}}},
          .headings = {headings, headings},
          .cells = {onTotal, onTotal, value.italic(),                    //
                    onTotal, sum.in(textOn(outermost)), value.italic(),  //
                    value.bold(), value.bold(), value}};
}

// A blue, not a red: the highest byte is the blue one. The cells of the style vary this look by
// bold and italic alone.
constexpr Look kDijonCell = arial(10).in(0xBB0000);

// clang-format off
constexpr GridStyle kStyles[kGridStyleCount] = {
    {},  // Original
    basic(0x808080, 0xFF0000, 0xC0C0C0),  // Blue
    basic(0xBC7676, 0xD7ACAC, 0xF1E2E2),  // Indigo
    basic(0xB77B00, 0xCD8B00, 0xE1E0DF),  // Community Blue
    basic(0xA0A50A, 0xC6CA0B, 0xE6E6C8),  // Teal
    basic(0x53D7FD, 0x94E7FE, 0xA9EBFE),  // Gold
    basic(0x565889, 0x7B7DAC, 0xB4B5CF),  // Terra Cotta
    basic(0x808080, 0xC0C0C0, 0xE8E8E8),  // Gray Scale

    {  // Silver Sage 1
     .totalsFirst = {.rows = true},
     .indent = kHalfInch,
     .colours = {.rows = {.total = kWhite, .outermost = 0xB9D2C7}, .columns = {.total = 0x94BCA9}},
     .headings = {.rows = {.grandTotal = arialBlack(12).in(0x2C4539).left(),
                           .outermost = arialBlack(12).in(0x2C4539).left(),
                           .outermostTotal = arial(10).right(),
                           .inner = arialBlack(12).in(0x52836A).left(),
                           .innerTotal = arial(10).right()},
                  .columns = {.grandTotal = arialBlack(12).in(0x2C4539).centred(),
                              .outermost = arialBlack(12).in(0x52836A).centred().boxed(0x52836A),
                              .outermostTotal = arial(10).right(),
                              .inner = arialBlack(12).in(0x52836A).centred(),
                              .innerTotal = arial(10).right()}},
     .cells = {times(12).bold().italic(), times(11).bold().italic(), times(10).italic(),
               {},                        {},                        times(10),
               {},                        {},                        times(10)}},

    {  // Silver Sage 2
     .cellMargins = false,
     .indent = 432,
     .colours = {.rows = {.outermost = 0x94BCA9}},
     .lines = {{{lines(RowLabelsTop, RowLabelsBottom, ColumnLabelsTop, CellsBottom), true, 0x52836A, 40}}},
     .headings = {.rows = {.grandTotal = arialBlack(12),
                           .outermost = arialBlack(12),
                           .outermostTotal = arial(10),
                           .inner = arial(10),
                           .innerTotal = arial(10)},
                  .columns = {.grandTotal = arialBlack(14).bold().in(0x52836A).centred().underlined(0x2C4539),
                              .outermost = arialBlack(12).centred().on(0xB9D2C7),
                              .outermostTotal = arial(10).centred(),
                              .inner = arialBlack(12).centred().on(0xB9D2C7),
                              .innerTotal = arial(10).centred()}},
     .cells = {arial(11).bold().italic(), arial(10).bold().italic(), arial(10).bold().italic(),
               arial(10).bold(),          arial(10).bold(),          arial(10).bold(),
               arial(10),                 arial(10),                 arial(10)}},

    {  // Old Photograph
     .indent = 288,
     .colours = {.rows = {.total = kWhite, .outermost = 0xC0C1CB}, .columns = {.total = 0xB1B3BE}},
     .lines = {{{lines(RowLabelsHorizontal), false, 0x400080, 20},
                {lines(RowLabelsTop, RowLabelsBottom, RowLabelsLeft, ColumnLabelsRight, CellsHorizontal,
                       CellsBottom, CellsRight, CellsTotalHorizontal, RowLabelsTotalHorizontal),
                 true, 0x400080, 20}}},
     .headings = {.rows = {.grandTotal = verdana(14).bold().in(0x364E74),
                           .outermost = verdana(12).bold().in(0x494241),
                           .outermostTotal = verdana(12).italic().in(0x4D4E53),
                           .inner = verdana(12).in(0x494241),
                           .innerTotal = verdana(12).in(0x4D4E53)},
                  .columns = {.grandTotal = verdana(14).in(0x364E74).boxed(0x7B7E8A),
                              .outermost = verdana(20).in(0x364E74).boxed(0x7B7E8A),
                              .outermostTotal = verdana(12).in(0x554848),
                              .inner = verdana(12).in(0x554848),
                              .innerTotal = verdana(12).in(0x554848)}},
     .cells = {arial(10).bold().italic(), arial(10).bold().italic(), arial(10).bold(),
               arial(10),                 arial(10).italic(),        arial(10),
               arial(10),                 arial(10).italic(),        arial(10)}},

    {  // Sepia
     .totalsFirst = {.rows = true},
     .indent = 288,
     .colours = {.rows = {.second = 0xC0C1CB}, .columns = {.total = kWhite}},
     .lines = {{{lines(RowLabelsHorizontal, CellsHorizontal), false, 0x400080, 20},
                {lines(RowLabelsBottom, CellsBottom, CellsTotalHorizontal, RowLabelsTotalHorizontal), true,
                 0x400080, 20},
                {lines(RowLabelsTop, RowLabelsLeft, RowLabelsRight, ColumnLabelsVertical,
                       ColumnLabelsHorizontal, ColumnLabelsTop, ColumnLabelsLeft, ColumnLabelsRight,
                       CellsVertical, CellsRight),
                 true, 0xB1B3BE, 20}}},
     .headings = {.rows = {.grandTotal = arial(16).bold().italic().in(0x364E74),
                           .outermost = arial(14).bold().in(0x494241),
                           .outermostTotal = arial(12).in(0x5E6068),
                           .inner = arial(12).in(0x494241),
                           .innerTotal = arial(12).in(0x5E6068)},
                  .columns = {.grandTotal = arial(16).bold().italic().in(0x364E74),
                              .outermost = arial(14).bold().in(0x364E74),
                              .outermostTotal = arial(12).in(0x5E6068),
                              .inner = arial(12).bold().in(0x5E6068),
                              .innerTotal = arial(12).in(0x5E6068)}},
     .cells = {arial(10).bold().italic(), arial(10).italic(), arial(10),
               arial(10).bold().italic(), arial(10),          arial(10),
               arial(10),                 arial(10),          arial(10)}},

    {  // Honey Mustard
     .totalsFirst = {.rows = true},
     .indent = kHalfInch,
     .colours = {.rows = {.total = kWhite, .outermost = 0x5AD1FE}, .columns = {.total = kWhite}},
     .lines = {{{lines(RowLabelsRight, ColumnLabelsVertical, ColumnLabelsHorizontal, ColumnLabelsTop,
                       ColumnLabelsLeft, ColumnLabelsRight, CellsVertical, ColumnLabelsTotalVertical),
                 false}}},
     .headings = {.rows = {.grandTotal = arialBlack(12).in(0x07BAFE).left(),
                           .outermost = arialBlack(12).left(),
                           .outermostTotal = arial(10).bold().right(),
                           .inner = arialBlack(12).in(0x07BAFE).left(),
                           .innerTotal = arial(10).bold().right()},
                  .columns = {.grandTotal = arialBlack(12).in(0x07BAFE).centred(),
                              .outermost = arialBlack(12).in(0x07BAFE).centred().boxed(0x5AD1FE),
                              .outermostTotal = arial(10).bold().right(),
                              .inner = arialBlack(12).in(0x07BAFE).centred(),
                              .innerTotal = arial(10).bold().right()}},
     .cells = {times(11).bold(), times(11).bold().italic(), times(10).italic(),
               {},               {},                        times(10),
               {},               {},                        times(10)}},

    {  // Dijon
     .cellMargins = false,
     .totalsFirst = {.rows = true},
     .indent = 432,
     .colours = {.rows = {.outermost = 0x85DDFE}},
     .lines = {{{lines(RowLabelsTop, RowLabelsBottom, ColumnLabelsTop, CellsBottom), true, 0x800000, 40}}},
     .headings = {.rows = {.grandTotal = arialBlack(12),
                           .outermost = arialBlack(12),
                           .outermostTotal = arial(10),
                           .inner = arial(10),
                           .innerTotal = arial(10)},
                  .columns = {.grandTotal = arialBlack(14).in(0x5AD1FE).centred().underlined(0x800000),
                              .outermost = arialBlack(12).centred().on(0x85DDFE),
                              .outermostTotal = arial(10).centred(),
                              .inner = arialBlack(12).centred(),
                              .innerTotal = arial(10).centred()}},
     .cells = {kDijonCell.bold().italic(), kDijonCell.bold().italic(), kDijonCell.bold().italic(),
               kDijonCell.bold().italic(), kDijonCell.bold(),          kDijonCell.bold(),
               kDijonCell.italic(),        kDijonCell,                 kDijonCell}},

    {  // Beach Blue
     .totalsFirst = {.rows = true},
     .indent = 288,
     .colours = {.columns = {.total = kWhite, .outermost = 0xFF9844}},
     .lines = {{{lines(RowLabelsTop, RowLabelsBottom, RowLabelsLeft, ColumnLabelsTop, ColumnLabelsLeft,
                       ColumnLabelsRight, CellsBottom, CellsRight),
                 true, 0xFF9844, 40}}},
     .headings = {.rows = {.grandTotal = verdana(14).bold().in(0xF06C00),
                           .outermost = verdana(12).bold().in(0xF06C00),
                           .outermostTotal = verdana(10).in(0xF06C00),
                           .inner = verdana(10).bold().in(0xF06C00),
                           .innerTotal = verdana(10).in(0xF06C00)},
                  .columns = {.grandTotal = verdana(14).bold().in(0xF06C00),
                              .outermost = verdana(14).bold().in(0xFFE8D5),
                              .outermostTotal = verdana(10).bold().in(0xFFE8D5),
                              .inner = verdana(12).bold().in(0xF06C00),
                              .innerTotal = verdana(10).bold().in(0xF06C00)}},
     .cells = {verdana(10), verdana(12).bold().in(0xFFE8D5), verdana(10),
               verdana(10), verdana(12).bold().in(0xFFE8D5), verdana(10),
               verdana(10), verdana(12).bold().in(0xFFE8D5), verdana(10)}},

    {  // Grape Gelato
     .cellMargins = false,
     .indent = 0,
     .colours = {.rows = {.total = 0xF596B8, .second = 0xFCDAE6}},
     .headings = {.rows = {.grandTotal = times(16).bold().italic(),
                           .outermost = times(14).bold(),
                           .outermostTotal = times(10).bold().italic(),
                           .inner = times(12).bold(),
                           .innerTotal = times(10).bold().italic()},
                  .columns = {.grandTotal = times(16).bold().italic().left().on(0xF596B8),
                              .outermost = times(14).bold().left().on(0xF596B8),
                              .outermostTotal = times(10).bold().italic().left().on(0xF596B8),
                              .inner = times(12).bold().left().on(0xF596B8),
                              .innerTotal = times(10).bold().italic().left().on(0xF596B8)}},
     .cells = {arial(10).left(), arial(10).left(),        arial(10).left(),
               arial(10).left(), arial(10).left(),        arial(10).left(),
               arial(10).left(), arial(10).bold().left(), arial(10).bold().left()}},

    {  // Blue Jeans
     .totalsFirst = {.rows = true},
     .indent = 288,
     .colours = {.columns = {.total = kWhite, .outermost = 0x7E4703}},
     .lines = {{{lines(RowLabelsHorizontal, CellsHorizontal), false, 0x400080, 20},
                {lines(RowLabelsBottom, CellsBottom, CellsTotalHorizontal, RowLabelsTotalHorizontal), true,
                 0x400080, 20}}},
     .headings = {.rows = {.grandTotal = arialBlack(12).in(0x400080),
                           .outermost = arialBlack(10).in(0x400080),
                           .outermostTotal = times(10).bold().in(0x400080),
                           .inner = times(12).bold().in(0x400080),
                           .innerTotal = times(10).bold().in(0x400080)},
                  .columns = {.grandTotal = arialBlack(12).in(0x400080),
                              .outermost = arialBlack(12).in(0xFCEDDA).dotted(kWhite),
                              .outermostTotal = times(12).bold().in(0xFCEDDA),
                              .inner = times(12).bold().in(0x400080),
                              .innerTotal = times(10).bold().in(0x400080)}},
     .cells = {times(10), times(12).in(0xFCEDDA), times(10),
               times(10), times(12).in(0xFCEDDA), times(10),
               times(10), times(12).in(0xFCEDDA), times(12).bold().in(0x400080)}},

    {  // Border Orange
     .cellMargins = false,
     .indent = 0,
     .colours = {.rows = {.total = 0x3383FB, .second = 0x3383FB}},
     .headings = {.rows = {.grandTotal = verdana(16).bold(),
                           .outermost = verdana(12).bold().in(0x156DFF),
                           .outermostTotal = verdana(10).bold(),
                           .inner = verdana(10).bold(),
                           .innerTotal = verdana(10).bold()},
                  .columns = {.grandTotal = verdana(16).bold().in(0xD6E6FE).left().on(0x3383FB),
                              .outermost = verdana(12).bold().in(0xD6E6FE).left().on(0x3383FB),
                              .outermostTotal = verdana(10).bold().in(0xD6E6FE).left().on(0x3383FB),
                              .inner = verdana(12).bold().in(0xD6E6FE).left().on(0x3383FB),
                              .innerTotal = verdana(10).bold().in(0xD6E6FE).left().on(0x3383FB)}},
     .cells = {verdana(12).bold().left(), verdana(10).left(), verdana(10).left(),
               verdana(10).left(),        verdana(12).left(), verdana(12).left(),
               verdana(10).left(),        verdana(10).left(), verdana(10).left()}},
};
// clang-format on

// ---- Applying one

// On a Japanese system a style leaves the face alone.
FontCharFormat fontOf(const Look& look, LogicalFont* usual, FontManager& fonts) {
  // Stays null when the look has no face or when the manager gives no font for the key. In both
  // cases the usual font steps in, and without that one a default FontCharFormat.
  LogicalFont* font = nullptr;
  if (look.face) {
    // On a Japanese system the key starts from the usual font and keeps its face, family and
    // character set. Elsewhere the whole key is replaced, so nothing of the usual font remains.
    FontKey key = usual ? usual->GetKey() : FontKey{};
    if (!isUserLanguageJapanese())
      key = {.face = look.face, .family = look.family, .charSet = GetSharedDialogFontMetrics().charSet};
    // Set after the key may have been replaced, as that would reset them; size, slant and weight
    // thus apply on Japanese systems too. At 20 twips a point, 12 points become 240.
    key.size = look.points * kTwipsPerPoint;
    key.italic = look.isItalic;
    // The usual font could be underlined or struck out, which must not pass into a style that has
    // no such property.
    key.underline = key.strikeout = false;
    key.weight = look.isBold ? kBoldFontWeight : kNormalFontWeight;
    font = fonts.GetFont(key);
  }
  if (!font) font = usual;
  return font ? font->GetCharFormat() : FontCharFormat{};
}

// The slot picks the user's font for new objects of that sort, whether text, field or summary. It
// counts fully where the look has no face, and partly on a Japanese system.
ObjectInGridFmtOptions formatOf(const Look& look, NewObjectFontSlot slot, FontManager& fonts) {
  ObjectInGridFmtOptions format{.fontColour = Color(look.text),
                                .font = fontOf(look, GetNewObjectFont(fonts, slot), fonts),
                                .alignment = look.alignment};
  BorderValues& border = format.border;
  border.backColour = Color(look.back);
  border.borderColour = Color(look.frameColour);
  // A boxed look gets a shadow besides its four lines; dotted and underlined ones don't.
  border.dropShadow = look.frame == Frame::Boxed;
  // Boxed and Dotted set the line style of the sides together, Underlined sets the bottom alone.
  // With None the sides stay as BorderValues has them by default, and the frame's colour has no
  // line to show on.
  switch (look.frame) {
    case Frame::None: break;
    case Frame::Boxed: border.SetLineStyles(vrLSSingleLine); break;
    case Frame::Dotted: border.SetLineStyles(vrLSDotLine); break;
    case Frame::Underlined: border.bottomLineStyle = vrLSSingleLine; break;
  }
  return format;
}

// Turns the looks into formats with real fonts, which takes a font manager and so can't be done at
// compile time. The result has three headings for each axis and the cells in the order of
// CellLooks.
GridFormats formatsOf(const GridStyle& style, FontManager& fonts) {
  GridFormats formats;
  for (Axis axis : kAxes) {
    const SideLooks& looks = style.headings[axis];
    // Takes the total before the label, the order in which the format holds them. They start from
    // different usual fonts: the word "Total" is a text object, the label of a group a field.
    const auto add = [&](const Look& total, const Look& label) {
      // Both are given: `hasTotal` and `hasLabel`.
      formats.headings[axis].push_back({true, true, formatOf(total, NewObjectFontSlot::Text, fonts),
                                        formatOf(label, NewObjectFontSlot::Field, fonts)});
    };
    add(looks.grandTotal, looks.grandTotal);  // The label is that of an OLAP grid's outermost members.
    add(looks.outermostTotal, looks.outermost);
    add(looks.innerTotal, looks.inner);
  }
  // Appends in the order of the table, since the place in the list is what tells the classes of
  // row and column.
  for (const Look& look : style.cells)
    formats.cells.push_back(formatOf(look, NewObjectFontSlot::SummaryField, fonts));
  return formats;
}

// Lines at one place continue each other, so they share the colour as they share the width.
void setLines(RDGridLines& lines, const LineChange& change) {
  for (size_t i = 0; i < kGridLineKindCount; ++i) {
    // The shift binds tighter than `&`, so this tests bit i. With kinds = 9 the loop goes on for i
    // = 0 and i = 3 and skips the rest.
    if (!(change.kinds >> i & 1)) continue;
    const auto kind = GridLineKind(i);
    lines.SetDrawLine(kind, change.drawn);
    // Colours the partners too, even those without a bit in change.kinds; whether they are drawn
    // is left alone. Two changes that name partners with different colours thus end with the
    // colour of the line handled last.
    for (size_t k = 0; k < kGridLineKindCount; ++k)
      if (k == i || arePartners(kind, GridLineKind(k)))
        lines.SetLineColour(GridLineKind(k), Color(change.colour));
    // A width of 0 gives a thin line; the 20 and 40 twips in the table are one and two points.
    lines.SetLineWidth(kind, change.width);
    lines.SetLineStyle(kind, vrLSSingleLine);
  }
}

// Applies all of a style's looks but the colours, which are kept in different places.
void applyLook(const GridStyle& style, FontManager* fonts, GridOptions& options, bool& showCellMargins,
               GridFormats& formats) {
  showCellMargins = style.cellMargins;
  options.totalsFirst = style.totalsFirst;
  options.indentRowLabels = style.indent.has_value();
  // Without an indent the width still gets a fixed value, not the one left from before: lookAlike
  // compares the widths even when indenting is off, so a leftover would make a grid differ from
  // its own style.
  options.rowLabelIndent = style.indent.value_or(kHalfInch);
  // First puts back every kind of line to thin, black and drawn, so nothing of the former style
  // shows through. The mask has a bit for each kind: for 4 kinds it would be 16 - 1 = 15.
  setLines(options.lines, {.kinds = (1u << kGridLineKindCount) - 1});
  // Has to follow the reset, which would otherwise undo the style's own lines.
  for (const LineChange& change : style.lines) setLines(options.lines, change);
  // Without a font manager the formats stay as they were, while options and lines have already
  // changed.
  if (fonts) formats = formatsOf(style, *fonts);
}

// Gives null for a negative number or one past the table, which makes applyGridStyle return before
// it has touched the grid.
const GridStyle* findStyle(int number) {
  return number >= 0 && number < kGridStyleCount ? &kStyles[number] : nullptr;
}

}  // namespace

// Does not check the number. The gallery also asks for the name of kCustomGridStyle, so that one
// needs a text in the same series.
std::string nameOfGridStyle(int style) {
  return resourceText(textId::gridStyles + uint32_t(style));
}

void applyGridStyle(int number, FontManager* fonts, VCrossTabDescription& grid) {
  const GridStyle* style = findStyle(number);
  if (!style) return;
  applyLook(*style, fonts, grid.options, grid.showCellMargins, grid.formats);
  for (Axis axis : kAxes) {
    const SideColours& colours = style->colours[axis];
    grid.grandTotalColour[axis] = Color(colours.total);
    // Covers just the groups that are in the description now; one added later doesn't get its
    // colour from here. With four groups on an axis the colours are outermost, second, none and
    // none, so old colours further in are cleared.
    for (size_t i = 0; i < grid.groups[axis].size(); ++i)
      grid.groups[axis][i].colour = Color(i == 0 ? colours.outermost : i == 1 ? colours.second : kNone);
  }
}

// The same for a cube's grid, which keeps its colours in one list for each axis instead of with
// the groups.
void applyGridStyle(int number, FontManager* fonts, OLAPGridOptions& grid) {
  const GridStyle* style = findStyle(number);
  if (!style) return;
  applyLook(*style, fonts, grid.style, grid.showCellMargins, grid.formats);
  for (Axis axis : kAxes) {
    const SideColours& colours = style->colours[axis];
    // Clears the whole list first, since the loop below sets three positions and colours of deeper
    // levels would otherwise survive from the former style.
    std::ranges::fill(grid.colours[axis], kNoColour);
    // Position 0 is the grand total, 1 the outermost level and 2 the second, so the order in the
    // braces decides which colour goes where. An unset colour is passed on as kNone, like any
    // other.
    for (size_t position = 0; const uint32_t colour : {colours.total, colours.outermost, colours.second})
      grid.SetColour(axis, position++, Color(colour));
  }
}

}  // namespace vr
