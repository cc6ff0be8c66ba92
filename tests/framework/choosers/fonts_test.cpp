/*
 * Tests the font dialog as a whole and then its combo boxes for faces, styles and sizes on their
 * own. Dialog tests go through askBy, which queues a script, runs the dialog and returns the
 * chosen font or nothing. The combo tests open a stage window first and attach the control to it,
 * because the control needs a real window before it can be filled. Heights are in twips, twenty to
 * a point, so 10 points are 200.
 */
#include "dialogs/font.h"
#include "framework/choosers/font_combos.h"
#include "framework/choosers/font_dialog.h"
#include "framework/choosers/font_style_combo.h"
#include "platform/draw/dc.h"
#include "platform/window/picture.h"
#include "support/dialog_look.h"
#include "support/region.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Tests compare the whole structure, so the pitch and family must be those the dialog itself finds
// for the installed face, as when Arial is typed back in.
const LOGFONT kArial{.height = 200, .charSet = ANSI_CHARSET, .pitchAndFamily = 0x22, .faceName = "Arial"};

// The script is queued before askForFont, which returns only when the dialog is closed. Failures
// are checked here for all callers, which then need to look only at the font. A cancelled dialog
// gives an empty optional.
std::optional<LOGFONT> askBy(DialogScript script, const LOGFONT& font = kArial) {
  CDC device = CDC::forMeasuring();
  script.queue();
  auto chosen = askForFont(nullptr, font, device);
  CHECK(DialogScript::failures() == "");
  return chosen;
}

std::function<bool(CDialog&)> reads(uint16_t control, std::string text) {
  return [=](CDialog& dialog) {
    CHECK(dialog.GetDlgItem(control)->GetWindowText() == text);
    return true;
  };
}

// An empty beginning matches each row, so by default the whole list is returned, with "|" between
// the rows.
std::string rowsOf(const CComboBox& combo, std::string_view beginning = {}) {
  std::string all;
  for (int row = 0; row < combo.GetCount(); ++row)
    if (combo.GetLBText(row).starts_with(beginning)) all += (all.empty() ? "" : "|") + combo.GetLBText(row);
  return all;
}

// The list is closed again after its picture is written, so that the next step finds the dialog as
// it was.
std::function<bool(CDialog&)> writeDroppedFaces(std::string name) {
  return [=](CDialog& dialog) {
    CComboBox& faces = *dialog.item<CComboBox>(fontDialog::kFace);
    faces.ShowDropDown();
    writeLook(pictureOf(*faces.dropDownList()), name);
    faces.ShowDropDown(false);
    return true;
  };
}

}  // namespace

TEST_CASE("Font dialog: another face, style and size") {
  using enum fontDialog::Id;
  // The sample is in pixels: 10.5 points at 96 pixels to 72 points are 14, negative since a
  // LOGFONT gives the height of the characters that way. It is drawn with the installed
  // substitute, Liberation Serif, while the chosen font keeps the name Times New Roman.
  auto sampleFollows = [](CDialog& dialog) {
    const LOGFONT sample = dialog.GetDlgItem(kSample)->GetFont();
    return sample.height == -14 && sample.italic && sample.underline && sample.faceName == "Liberation Serif";
  };
  auto font = askBy(DialogScript(kTemplate)
                        .expect(reads(kFace, "Arial (Western)"))
                        .expect(reads(kSize, "10"))
                        .select(kFace, "Times New Roman (Greek)")
                        .select(kStyle, "Bold Italic")
                        .setText(kSize, "10.5")
                        .check(kUnderline)
                        .expect(sampleFollows)
                        .step("look", looksRight())
                        .step("drop the faces down", writeDroppedFaces("font-faces"))
                        .press(IDOK));
  // "10.5" gives 210 twips, and "Bold Italic" sets both the weight and the slant.
  CHECK(font == LOGFONT{.height = 210,
                        .weight = 700,
                        .italic = true,
                        .underline = true,
                        .charSet = 161,
                        .pitchAndFamily = 0x12,
                        .faceName = "Times New Roman"});
  CHECK(askBy(DialogScript(kTemplate).press(IDOK)) == kArial);
  LOGFONT odd = kArial;
  // The text "7" would be read back as 140 twips. An untouched size must therefore keep its exact
  // value instead of being taken from the text.
  odd.height = 144;  // 7.2 points, which read "7"
  CHECK(askBy(DialogScript(kTemplate).press(IDOK), odd) == odd);
  auto isDropped = [](CDialog& dialog) {
    return dialog.item<CComboBox>(kSize)->GetDroppedState();
  };
  // Dropping the list down and closing it with Escape must not replace the typed 13, which gives
  // 260 twips.
  auto refilled = askBy(DialogScript(kTemplate)
                            .setText(kSize, "13")
                            .keys("{F4}")
                            .expect(isDropped)
                            .keys("{Escape}")
                            .press(IDOK));
  CHECK(refilled.value().height == 260);
  // The typed 12 is found in the opened list, so one step down leads to 14 points, or 280 twips.
  auto picked = askBy(DialogScript(kTemplate).setText(kSize, "12").keys("{F4}{Down}{Enter}").press(IDOK));
  CHECK(picked.value().height == 280);
  CHECK(!askBy(DialogScript(kTemplate).select(kSize, "72").select(kStyle, "Bold").press(IDCANCEL)));
}

TEST_CASE("Font dialog: a wrong size keeps it open, and goes when the face changes") {
  using enum fontDialog::Id;
  const struct {
    const char *size, *message;
  } cases[] = {
      {"0.5", "The number must be between 1 and 1638."},
      {"1638.1", "The number must be between 1 and 1638."},
      {"99999999999", "The number must be between 1 and 1638."},
      {"large", "This is not a valid number."},
      {"", "This is not a valid number."},
  };
  // A good size is chosen first, since it is what the field must return to. OK with the wrong text
  // leaves the dialog open, and choosing another face brings back "14", so the second OK succeeds
  // with 280. The upper bound of 1638 points is 32760 twips, and the longest number does not even
  // fit into 32 bits.
  for (auto& c : cases) {
    CAPTURE(std::string(c.size));
    DialogScript::answer(c.message, IDOK);
    DialogScript::answer(c.message, IDOK);
    auto font = askBy(DialogScript(kTemplate)
                          .select(kSize, "14")
                          .setText(kSize, c.size)
                          .press(IDOK)
                          .select(kFace, "Courier New (Western)")
                          .expect(reads(kSize, "14"))
                          .press(IDOK));
    CHECK(font.value().height == 280);
  }
}

TEST_CASE("Font dialog: a face that is typed, or not installed") {
  using enum fontDialog::Id;
  // A name typed without a script keeps the character set of the font that was given, but takes
  // pitch and family from the installed face. Typed in small letters, it comes back in its proper
  // spelling.
  auto typed = askBy(DialogScript(kTemplate).setText(kFace, "Courier New").keys("{Enter}"));
  CHECK(typed.value().faceName == "Courier New");
  CHECK(typed.value().charSet == ANSI_CHARSET);
  CHECK(typed.value().pitchAndFamily == 0x31);

  auto small = askBy(DialogScript(kTemplate).setText(kFace, "courier new").press(IDOK));
  CHECK(small == typed);
  LOGFONT greek = kArial;
  greek.charSet = 161;
  // The dialog was opened with a Greek font. Typing "Arial" after a Western face was chosen
  // returns to Greek, so the script first asked for counts and not the latest one.
  auto typedBack = DialogScript(kTemplate).select(kFace, "Courier New (Western)").setText(kFace, "Arial");
  CHECK(askBy(typedBack.keys("{Tab}").expect(reads(kFace, "Arial (Greek)")).press(IDOK), greek) == greek);

  // A face that is not installed is shown without a script and must come back unchanged if nothing
  // is edited.
  const LOGFONT foreign{.height = 240, .weight = 700, .charSet = 128, .faceName = "Elsewhere"};
  CHECK(askBy(DialogScript(kTemplate).expect(reads(kFace, "Elsewhere")).press(IDOK), foreign) == foreign);
  // A LOGFONT has room for 32 characters including the final zero, so 31 of the 40 remain.
  auto cut = askBy(DialogScript(kTemplate).setText(kFace, std::string(40, 'x')).press(IDOK));
  CHECK(cut.value().faceName == std::string(31, 'x'));
}

TEST_CASE("Font dialog: it is as large for the largest font as for any other") {
  std::vector<Size> sizes;
  auto measure = [&](CDialog& dialog) {
    sizes.push_back(dialog.GetWindowRect().size());
    return true;
  };
  LOGFONT largest = kArial;
  // 32760 twips are 1638 points, the largest size the dialog accepts. The sample of such a font
  // must not stretch the dialog.
  largest.height = 32760;
  for (const LOGFONT& font : {kArial, largest})
    CHECK(askBy(DialogScript(fontDialog::kTemplate).step("measure", measure).press(IDOK), font) == font);
  CHECK(sizes.at(1).cx == sizes.at(0).cx);
  CHECK(sizes.at(1).cy == sizes.at(0).cy);
}

TEST_CASE("Font dialog: on a dark desktop") {
  useDarkPalette(true);
  CHECK(askBy(DialogScript(fontDialog::kTemplate)
                  .step("look", looksRight("font-dark"))
                  .step("drop the faces down", writeDroppedFaces("font-faces-dark"))
                  .press(IDOK)) == kArial);
  useDarkPalette(false);
}

TEST_CASE("Faces are listed by script, by pitch, and in their best kind") {
  // The declaration makes AddFont callable from the test, so that invented faces can be added
  // beside the installed ones.
  struct Faces : QMFontNameCombo {
    using QMFontNameCombo::AddFont;
  } faces;
  Stage stage("combo 100 ownerdraw sorted");
  stage.open();
  faces.SubclassDlgItem(kTested, stage);
  CDC device = CDC::forMeasuring();

  // One face is announced in three kinds, and the best must win regardless of order: TrueType is
  // neither the first nor the last here, yet it is the kind that is kept in the single row.
  for (uint32_t kind : {RASTER_FONTTYPE, TRUETYPE_FONTTYPE, DEVICE_FONTTYPE})
    faces.AddFont({.faceName = "Zz Thrice", .reserved = kind});
  faces.AddFont({.faceName = "Zz Other System", .charSet = MAC_CHARSET});
  // With one character set asked for, the rows carry bare names. With DEFAULT_CHARSET below, the
  // script is added, as in "Courier New (Cyrillic)" for 204. The Macintosh face is left out.
  faces.FillFontNames(device, 161);
  CHECK(rowsOf(faces, "Zz") == "Zz Thrice");
  CHECK(faces.GetFace(faces.FindString(-1, "Zz"))->reserved == TRUETYPE_FONTTYPE);
  CHECK(rowsOf(faces, "Times N") == "Times New Roman");

  faces.FillFontNames(device, DEFAULT_CHARSET);
  faces.SelectFontName("Courier New", 204);
  CHECK(faces.GetCurrentText() == "Courier New (Cyrillic)");
  // The selection has to outlive the refill that follows, and a default character set settles on
  // the Western entry.
  faces.SelectFontName("Arial", DEFAULT_CHARSET);
  faces.FillFontNames(device, DEFAULT_CHARSET);
  CHECK(faces.GetSelectedFace()->secondName == "Western");

  // Both switches take effect only when the list is filled again. Arial then goes for its pitch,
  // and Courier New shrinks to one row without a script.
  faces.fixedPitchOnly = true;
  faces.oneEntryPerName = true;
  faces.FillFontNames(device, DEFAULT_CHARSET);
  CHECK(rowsOf(faces, "Arial") == "");
  CHECK(rowsOf(faces, "Courier N") == "Courier New");
  faces.SelectFontName("Courier New", ANSI_CHARSET);
  CHECK(faces.GetSelectedFace());
  faces.EnableWindow(false);
  CHECK(!faces.GetSelectedFace());
}

TEST_CASE("Styles: their order, and the nearest one") {
  struct Styles : QMFontStyleCombo {
    using QMFontStyleCombo::addStyle;
  } styles;
  Stage stage("droplist 100");
  stage.open();
  styles.SubclassDlgItem(kTested, stage);
  // The styles are added out of order, and those without a name get one from weight and slant. The
  // second bold one, with weight 800, must not make another row.
  styles.addStyle("", {.weight = 700});
  styles.addStyle("", {.weight = 400, .italic = true});
  styles.addStyle("Light", {.weight = 300});
  styles.addStyle("", {.weight = 400});
  styles.addStyle("Bold", {.weight = 800});
  CHECK(rowsOf(styles) == "Light|Regular|Italic|Bold");
  const struct {
    QMFontStyleCombo::Style wanted;
    const char* selected;
  } cases[] = {
      {{0, false}, "Light"}, {{400, true}, "Italic"}, {{600, false}, "Bold"},
      {{700, true}, "Bold"}, {{900, false}, "Bold"},
  };
  // The nearest weight comes before the slant: 600 is nearer to 700 than to 400, and an italic 700
  // takes the upright "Bold" instead of the lighter "Italic".
  for (auto& c : cases) {
    styles.SelectStyle(c.wanted);
    CHECK(styles.GetWindowText() == c.selected);
  }

  CDC device = CDC::forMeasuring();
  // The style is set before the list is filled and has to be applied then. The mask names only
  // italic, so the weight of 700 is ignored and 400 is read back. The unknown face gets the four
  // usual styles.
  styles.SetStyle({.mask = CFM_ITALIC, .effects = CFE_ITALIC, .weight = 700});
  styles.FillStyles(device, "Elsewhere", TRUETYPE_FONTTYPE);
  CHECK(rowsOf(styles) == "Regular|Italic|Bold|Bold Italic");
  // GetStyle fills in weight and slant with their mask bits, but must leave the underline that is
  // already there.
  FontCharFormat format{.effects = CFE_UNDERLINE};
  styles.GetStyle(format);
  CHECK(format ==
        FontCharFormat{.mask = CFM_BOLD | CFM_ITALIC, .effects = CFE_UNDERLINE | CFE_ITALIC, .weight = 400});
}

TEST_CASE("Sizes as the user writes them") {
  // The region has to be set before the sizes are formatted, for it turns the decimal point into a
  // comma.
  UserRegion german("de_DE");
  QMFontSizeCombo sizes;
  Stage stage("combo 100");
  stage.open();
  sizes.SubclassDlgItem(kTested, stage);
  CDC device = CDC::forMeasuring();
  sizes.FillSizes(device, "Arial");
  // Sizes are listed in half points without repetition: 205 twips are 10.25 points and appear as
  // "10,5", 150 appear as "7,5", and 200 are already there as "10".
  for (int32_t twips : {205, 200, 150}) sizes.AddSize(twips);
  CHECK(rowsOf(sizes) == "7,5|8|9|10|10,5|11|12|14|16|18|20|22|24|26|28|36|48|72");
  CHECK(QMFontSizeCombo::FormatSize(-1) == "");

  const struct {
    const char* text;
    int32_t twips;
  } cases[] = {{"12", 240}, {"10,5", 210}, {"8,35", 167}, {"-3", 0}, {"ten", -2}};
  for (auto& c : cases) {
    // The size is reset to 24 points, which no case expects, so a value left over from the case
    // before cannot pass. Typed sizes are not rounded to halves: 8,35 points are exactly 167
    // twips. A negative number gives 0, and a text that is no number gives -2.
    sizes.SetSize(480);
    stage.play(DialogScript(kStage).setText(kTested, c.text));
    CHECK(sizes.GetSize() == c.twips);
  }
}
