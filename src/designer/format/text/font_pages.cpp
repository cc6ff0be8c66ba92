/*
 * Lets the user pick face, style, size, colour and effects, and puts each choice into the shared
 * sample at once. OnMessage sends a choice to `choose`, which notes the chosen parts for
 * GetChangedLook and has `change` fetch a fitting font from the font manager. The exchange on save
 * therefore has little left to do: it takes a face still being typed and refuses a faulty size.
 * The two pages at the end add formula buttons, and the one for text also character spacing.
 */
#include "designer/format/text/font_pages.h"

#include "designer/format/text/scaled_number.h"
#include "framework/app/message.h"
#include "framework/draw/font_manager.h"
#include "platform/draw/dc.h"
#include "platform/window/message_box.h"

namespace vr {
namespace {

struct FontFormula {
  uint16_t button;
  FontAttribute attribute;
  int32_t resultKind;  // as for FormulaButtons::Add
  FormulaName name;
};
// Kept apart from the table because the object page offers this button alone.
constexpr FontFormula kFormulaOfColour{objectFontPage::kColourFormula, FontAttribute::Colour, 1,
                                       FormulaName::FontColor};
constexpr FontFormula kFontFormulas[] = {
    {objectFontPage::kFaceFormula, FontAttribute::Face, 35, FormulaName::FontName},
    {objectFontPage::kStyleFormula, FontAttribute::Style, 34, FormulaName::FontStyle},
    {objectFontPage::kSizeFormula, FontAttribute::Size, 31, FormulaName::FontSize},
    {objectFontPage::kStrikeoutFormula, FontAttribute::Strikeout, 32, FormulaName::FontStrikeout},
    {objectFontPage::kUnderlineFormula, FontAttribute::Underline, 33, FormulaName::FontUnderline},
    kFormulaOfColour,
};

// Stored in twips and shown in points: 1.5 points are 30 twips.
constexpr ShownUnit kPoints{.parts = kTwipsPerPoint, .decimals = 1, .least = 0, .most = 500};

}  // namespace

// ---- What they share

bool FontPickerPage::OnInitDialog() {
  // The lists are attached before the base class goes on, so they are ready when the first
  // exchange calls showFont.
  faces_.SubclassDlgItem(kFace, *this);
  styles_.SubclassDlgItem(kStyle, *this);
  sizes_.SubclassDlgItem(kSize, *this);
  colours_.SubclassDlgItem(kColour, *this);
  colours_.AddStandardColors();
  return VFormatPage::OnInitDialog();
}

void FontPickerPage::DoDataExchange(CDataExchange& x) {
  VFormatPage::DoDataExchange(x);
  if (!x.save) return showFont();
  // Needed here too, since pressing Enter closes a dialog without the face list losing the focus.
  takeTypedFace();
  x.control(kSize);
  if (const std::string fault = sizeFault(); !fault.empty()) x.Fail(fault);
}

intptr_t FontPickerPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kFace, CBN_SELCHANGE): chooseFace(); return 0;
    case command(kFace, CBN_KILLFOCUS): takeTypedFace(); return 0;
    case command(kStyle, CBN_SELCHANGE): choose(selectedStyle()); return 0;
    case command(kSize, CBN_SELCHANGE):
    case command(kSize, CBN_EDITCHANGE): chooseSize(); return 0;
    case command(kSize, CBN_DROPDOWN): openSizes(); return 0;
    case command(kColour, CBN_SELCHANGE):
      sample().fontColour.SetColour(colours_.GetColor());
      // Noted even if the colour is the same as before, so that it reaches text that looks
      // otherwise.
      sample().chosen.textColour = true;
      return 0;
    case command(kStrikeout):
      // The mask bit with no effect bit means turning the effect off, not leaving it alone.
      choose({.mask = CFM_STRIKEOUT, .effects = isChecked(kStrikeout) ? CFE_STRIKEOUT : 0u});
      return 0;
    case command(kUnderline):
      choose({.mask = CFM_UNDERLINE, .effects = isChecked(kUnderline) ? CFE_UNDERLINE : 0u});
      return 0;
  }
  return VFormatPage::OnMessage(m);
}

// Without a font the default key stands in, so the callers need no test for null.
FontKey FontPickerPage::font() const {
  const LogicalFont* font = sample().fontColour.GetFont();
  return font ? font->GetKey() : FontKey();
}

// Does not note a choice, unlike `choose`. If the font manager returns null, the sample keeps its
// font.
void FontPickerPage::change(const FontCharFormat& format) {
  if (LogicalFont* changed = fonts_.GetFont(font().changedBy(format))) sample().fontColour.SetFont(changed);
}

void FontPickerPage::choose(const FontCharFormat& format) {
  // Added to the earlier bits, so choosing a size after a face keeps both.
  sample().chosen.font |= format.mask;
  change(format);
}

// The order matters: refillStyles reads the selected face, and a style or size can be selected
// once its list is filled.
void FontPickerPage::showFont() {
  CDC device = CDC::forMeasuring();
  const FontKey shown = font();
  faces_.FillFontNames(device, DEFAULT_CHARSET);
  faces_.SelectFontName(shown.face, shown.charSet);
  refillStyles();
  styles_.SelectStyle({shown.weight, shown.italic});
  sizes_.FillSizes(device, shown.face);
  sizes_.SetSize(shown.size);
  colours_.SelectColor(sample().fontColour.GetColour());
  setChecked(kStrikeout, shown.strikeout);
  setChecked(kUnderline, shown.underline);
}

// ---- Face and style

void FontPickerPage::refillStyles() {
  CDC device = CDC::forMeasuring();
  // A face that is not in the list gives an empty name and kind 0.
  const FontCharFormat* face = chosenFace();
  // `reserved` has the kind of the font, such as TRUETYPE_FONTTYPE.
  styles_.FillStyles(device, face ? face->faceName : "", face ? face->reserved : 0);
}

void FontPickerPage::chooseFace() {
  const FontCharFormat* face = chosenFace();
  if (!face) return;
  choose(*face);
  refillStyles();
  // Uses `change`, as the user chose a face and no style. If the style really becomes another, the
  // comparison with the earlier sample finds it.
  change(selectedStyle());  // The new face may lack the old style.
}

void FontPickerPage::takeTypedFace() {
  // A face picked from the list has been handled by chooseFace, and an empty edit leaves the font
  // alone.
  if (chosenFace() || text(kFace).empty()) return;
  const std::string typed = faces_.GetTypedName();
  if (typed == font().face) return;
  // Tries to find the typed name in the list. If it is there, it is treated as if it had been
  // picked with the mouse.
  faces_.SelectFontName(typed, DEFAULT_CHARSET);
  if (chosenFace()) return chooseFace();
  // An unlisted name is still accepted, with the present character set, so a text can name a font
  // that the list lacks.
  choose({.mask = CFM_FACE | CFM_CHARSET, .faceName = typed, .charSet = font().charSet});
  refillStyles();
}

FontCharFormat FontPickerPage::selectedStyle() const {
  FontCharFormat style;
  styles_.GetStyle(style);
  return style;
}

// ---- The size

// The size that the font already has is not refused, though nobody could type it.
std::string FontPickerPage::sizeFault() const {
  return sizes_.GetCurrentText() == QMFontSizeCombo::FormatSize(font().size) ? "" : sizes_.GetFault();
}

void FontPickerPage::chooseSize() {
  // Runs at each keystroke. A text with a fault changes nothing, so the sample keeps the last size
  // that passed.
  if (sizes_.GetFault().empty()) choose({.mask = CFM_SIZE, .size = uint32_t(sizes_.GetSize())});
}

// The user hears of a wrong size when he opens the list, and gets the font's size back.
void FontPickerPage::openSizes() {
  const std::string fault = sizeFault();
  // With no fault the list opens and the typed size stays.
  if (fault.empty()) return;
  applicationMessageBox(fault, MB_ICONEXCLAMATION, this);
  sizes_.SetSize(font().size);
}

// ---- The pages

void VTextFontPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  // A text object gets an empty FormulaOwner in place of the given one, though the same buttons
  // are added.
  VFormatPage::Init(sample, sample.isTextObject ? FormulaOwner() : owner);
  for (const FontFormula& one : kFontFormulas)
    formulas_.Add(one.button, sample.fontColour, one.attribute, one.resultKind, one.name);
}

intptr_t VTextFontPage::OnMessage(const Msg& m) {
  // Just notes the choice and lets the message go on. The number itself is read in DoDataExchange.
  if (m.key() == command(kCharacterSpacing, EN_CHANGE)) sample().chosen.characterSpacing = true;
  return FontPickerPage::OnMessage(m);
}

void VTextFontPage::DoDataExchange(CDataExchange& x) {
  // The base class goes first, so face and size are dealt with before the spacing.
  FontPickerPage::DoDataExchange(x);
  DDX_ScaledNumber(x, kCharacterSpacing, sample().characterSpacing, kPoints);
}

void VObjectFontPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  formulas_.Add(kFormulaOfColour.button, sample.fontColour, kFormulaOfColour.attribute,
                kFormulaOfColour.resultKind, kFormulaOfColour.name);
}

void VObjectFontPage::UpdateControls() {
  FontPickerPage::UpdateControls();
  setText(kKindOfFont, kindHint());
}

}  // namespace vr
