/*
 * Fills and reads the combo boxes for the face and the size of a font. Faces are first collected,
 * which merges duplicates, and then listed in one go; the data of each row point into listed_, so
 * the rows and that list have to be emptied together. Size rows are sorted by their twips and show
 * points. The size box also remembers the size last set, because the text it shows is rounded to
 * half points.
 */
#include "framework/choosers/font_combos.h"

#include <algorithm>
#include <map>

#include "framework/app/message.h"
#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "framework/base/user_language.h"
#include "framework/controls/row_text.h"
#include "framework/draw/button_colours.h"
#include "framework/draw/font_key.h"
#include "framework/draw/shared_gdi.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"
#include "platform/window/picture.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr std::string_view kGlyphPicture = "4353";  // a device's font, then a TrueType font
constexpr Size kGlyph{16, 15};
constexpr int kFaceIndent = 22;

constexpr int32_t kStandardPoints[] = {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};
constexpr int32_t kUsualJapaneseSize = 210;  // twips: 10.5 points

// Whether a face takes the place of one with the same name, by the kinds in their FontCharFormat::reserved.
bool isBetterKind(uint32_t fontType, uint32_t before) {
  // TrueType replaces any kind, even TrueType. A raster face without that flag replaces nothing,
  // and the remaining kinds replace everything but TrueType.
  return fontType & TRUETYPE_FONTTYPE || (!(fontType & RASTER_FONTTYPE) && !(before & TRUETYPE_FONTTYPE));
}

}  // namespace

std::string QMFormatBarCombo::GetCurrentText() const {
  const int row = GetCurSel();
  return row >= 0 ? GetLBText(row) : GetWindowText();
}

void QMFormatBarCombo::SelectOrSetText(std::string_view text, bool exact) {
  // An empty text is not searched for, so it ends with no selection and an empty field.
  const int row = text.empty() ? CB_ERR : exact ? FindStringExact(-1, text) : FindString(-1, text);
  // CB_ERR is -1, with which SetCurSel clears both the selection and the field. The text can
  // therefore be set only afterwards.
  SetCurSel(row);
  if (row == CB_ERR) SetWindowText(text);
}

bool QMFormatBarCombo::SetTextLimit(int characters) {
  if (!edit()) return false;
  LimitText(characters);
  textLimit_ = characters;
  return true;
}

intptr_t QMFormatBarCombo::OnMessage(const Msg& m) {
  if (m.id == WM_CREATE) SetFont(GetSharedDialogFont());
  if (m.id == WM_ENABLE && !m.wParam) SetCurSel(-1);
  return QMToolTipComboBox::OnMessage(m);
}

// ---- Faces

void QMFontNameCombo::FillFontNames(CDC&, uint8_t wanted) {
  // Must be read before the box is emptied; it is put back when the new rows exist.
  const std::string shown = GetCurrentText();
  ResetContent();
  for (const FontFamily& family : fontFamilies()) {
    for (uint8_t charSet : family.charSets) {
      if (wanted != DEFAULT_CHARSET && charSet != wanted) continue;
      AddFont({.mask = CFM_FACE | CFM_CHARSET,
               .faceName = family.name,
               .secondName = std::string(scriptName(charSet)),
               .charSet = charSet,
               .pitchAndFamily = family.pitchAndFamily,
               .reserved = family.scalable ? TRUETYPE_FONTTYPE : RASTER_FONTTYPE});
    }
  }
  listCollectedFaces();
  // Searches by the beginning, because a face may now be listed as "Face (Script)".
  SelectOrSetText(shown, false);
}

void QMFontNameCombo::AddFont(FontCharFormat face) {
  if (face.charSet == MAC_CHARSET) return;  // No list of fonts offers the Macintosh's characters.
  if (fixedPitchOnly && !isFixedPitch(face.pitchAndFamily)) return;
  auto isSameScript = [&](const FontCharFormat& other) {
    return other.charSet == face.charSet && other.secondName == face.secondName;
  };
  // With one entry for each name, the scripts are not compared, so a face in another script meets
  // the entry already there.
  auto same = std::ranges::find_if(collected_, [&](const FontCharFormat& other) {
    return other.faceName == face.faceName && (oneEntryPerName || isSameScript(other));
  });
  if (same == collected_.end()) return collected_.push_back(std::move(face));
  // The entry of a name keeps the first of its scripts, which is the usual one.
  if (face.reserved == same->reserved && !isSameScript(*same)) return;
  if (isBetterKind(face.reserved, same->reserved)) *same = std::move(face);
}

void QMFontNameCombo::listCollectedFaces() {
  // Empties collected_ for the next filling. From here on the entries must not move, since the
  // rows will hold their addresses.
  listed_ = std::exchange(collected_, {});
  // Counts the entries of each name. The keys are views into listed_, which does not change
  // meanwhile.
  std::map<std::string_view, int> scripts;
  for (const FontCharFormat& face : listed_) ++scripts[face.faceName];
  int widest = 0;
  for (const FontCharFormat& face : listed_) {
    const std::string script = scripts[face.faceName] > 1 ? " (" + face.secondName + ")" : "";
    // A sorted box chooses the place itself, so the data go to the row that AddString returns.
    SetItemData(AddString(face.faceName + script), uintptr_t(&face));
    widest = std::max(widest, rowWidthIn(*this, face.faceName + script));
  }
  // Room for the glyph, the longest name and a scroll bar.
  SetDroppedWidth(kFaceIndent + widest + GetSystemMetrics(SM_CXVSCROLL));
}

const FontCharFormat* QMFontNameCombo::GetFace(int row) const {
  // The check also covers the -1 that GetCurSel gives without a selection, and the null past the
  // last row ends the loop in GetTypedName.
  return row >= 0 && row < GetCount() ? reinterpret_cast<const FontCharFormat*>(GetItemData(row)) : nullptr;
}

void QMFontNameCombo::SelectFontName(std::string_view faceName, uint8_t charSet) {
  auto matches = [&](const FontCharFormat* face) {
    return face && face->faceName == faceName && (charSet == DEFAULT_CHARSET || face->charSet == charSet);
  };
  // A row that already fits stays selected. Otherwise DEFAULT_CHARSET could replace the script the
  // user chose with another one.
  if (matches(GetSelectedFace())) return;
  int found = CB_ERR;
  // The first match stands until a Western one turns up.
  for (int row = 0, count = GetCount(); row < count; ++row)
    if (matches(GetFace(row)) && (found == CB_ERR || GetFace(row)->charSet == ANSI_CHARSET)) found = row;
  if (found == CB_ERR) return SelectOrSetText(faceName, true);
  SetCurSel(found);
}

std::string QMFontNameCombo::GetTypedName() const {
  // A LOGFONT has room for 31 characters and the closing zero.
  constexpr int32_t kLongestFaceName = 31;
  const std::string typed = GetWindowText();
  for (int row = 0; const FontCharFormat* face = GetFace(row); ++row)
    if (!QMStrCmpI(face->faceName, typed)) return face->faceName;
  return QMString::Left(typed, kLongestFaceName);
}

std::string QMFontNameCombo::GetKindHint() const {
  const FontCharFormat* face = GetSelectedFace();
  if (!face) return {};
  if (face->reserved & TRUETYPE_FONTTYPE) return resourceText(textId::trueTypeFontHint);
  return resourceText(face->reserved & DEVICE_FONTTYPE ? textId::printerFontHint : textId::plotterFontHint);
}

intptr_t QMFontNameCombo::OnMessage(const Msg& m) {
  // The base class goes first, so the rows are gone before the entries they point to.
  const intptr_t answer = QMFormatBarCombo::OnMessage(m);
  if (m.id == CB_RESETCONTENT || m.id == WM_NCDESTROY) listed_.clear();
  return answer;
}

bool QMFontNameCombo::MeasureItem(MEASUREITEMSTRUCT& item) {
  item.width = GetWindowRect().width();
  // A row must hold the glyph even if the font is lower.
  item.height = std::max(item.height, kGlyph.cy);
  return true;
}

bool QMFontNameCombo::DrawItem(DRAWITEMSTRUCT& item) {
  CDC& dc = *item.dc;
  const bool selected = item.state & ODS_SELECTED;
  dc.FillSolidRect(item.box, GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
  if (const FontCharFormat* face = GetFace(item.item)) drawKind(dc, face->reserved, item.box.topLeft());
  drawRowText(item, GetFont(), kFaceIndent, GetLBText(item.item));
  return true;
}

void QMFontNameCombo::drawKind(CDC& dc, uint32_t fontType, Point at) {
  // Loaded at the first drawing and then kept. If that fails, the rows simply have no glyph, and
  // the next drawing tries again.
  if (!glyphs_) glyphs_ = LoadBitmap(kGlyphPicture);
  if (!glyphs_ || !(fontType & (TRUETYPE_FONTTYPE | DEVICE_FONTTYPE))) return;
  const Rect glyph{0, 0, kGlyph.cx, kGlyph.cy};
  // The two glyphs stand side by side, so an offset of 16 picks the TrueType one.
  DrawSysColourBitmap(*glyphs_, glyph.moved({fontType & TRUETYPE_FONTTYPE ? kGlyph.cx : 0, 0}), dc, at);
}

// ---- Sizes

void QMFontSizeCombo::FillSizes(CDC&, std::string_view) {
  ResetContent();
  for (int32_t points : kStandardPoints) AddSize(points * kTwipsPerPoint);
  // AddSize sorts it in between 10 and 11 points.
  if (isUserLanguageJapanese()) AddSize(kUsualJapaneseSize);
}

void QMFontSizeCombo::AddSize(int32_t twips) {
  const std::string text = FormatSize(twips);
  // The texts are compared, not the twips: 210 and 212 both read as 10.5 points, so only the first
  // of them is listed.
  if (text.empty() || FindStringExact(-1, text) != CB_ERR) return;
  // Finds the first row with a larger size: 210 goes after 200 and before 220.
  int row = 0;
  while (row < GetCount() && GetItemData(row) <= uintptr_t(twips)) ++row;
  SetItemData(InsertString(row, text), uintptr_t(twips));
}

void QMFontSizeCombo::SetSize(int32_t twips) {
  // If the box already stands for this size, what the user typed is left as it is. GetSize()
  // consults size_, so the new value is stored only after this comparison.
  if (GetSize() != twips) SelectOrSetText(FormatSize(twips), true);
  size_ = twips;
}

int32_t QMFontSizeCombo::GetSize() const {
  constexpr double kSlack = 1e-6;  // Twenty times 8.35 is a little less than 167 in binary.
  const std::string shown = GetCurrentText();
  // After SetSize(205) the box shows 10.5 points. Parsing that would give 210, while this returns
  // the 205 that was set.
  if (size_ > 0 && shown == FormatSize(size_)) return size_;  // which is perhaps no half point
  const std::optional<double> points = QMParseNumberLocale(shown);
  if (!points) return kNoNumber;
  // The limits keep the conversion to an integer from overflowing, however large the typed number
  // is.
  return int32_t(std::clamp<double>(*points * kTwipsPerPoint + kSlack, 0, INT32_MAX));
}

std::string QMFontSizeCombo::GetFault() const {
  const int32_t size = GetSize();
  // Every other result is at least 0, so -2 cannot be mistaken for a size.
  if (size == kNoNumber) return resourceText(textId::invalidNumber);
  return size < kSmallestFontSize || size > kLargestFontSize ? resourceText(textId::fontSizeOutOfRange) : "";
}

std::string QMFontSizeCombo::FormatSize(int32_t twips) {
  if (twips < 0) return {};
  constexpr int64_t kHalfPoint = kTwipsPerPoint / 2;
  // Rounds to the nearest half point: 167 twips give (167 + 5) / 10 = 17 halves, shown as 8.5, and
  // 240 give 24 halves, shown as 12 without a decimal. The 64-bit constant keeps the sum from
  // overflowing for the largest sizes.
  const int64_t halves = (twips + kHalfPoint / 2) / kHalfPoint;
  return halves % 2 ? QMFormatNumber(double(halves) / 2, 1, true) : std::to_string(halves / 2);
}

}  // namespace vr
