// The steps "Label", "Style", "Form Letter" and "Form", and the style's dialog.
#include "designer/experts/pages/shown_page.h"
#include "designer/experts/pages/style_expert.h"
#include "dialogs/form-letter.h"
#include "dialogs/format-pages.h"
#include "dialogs/mailing-labels.h"
#include "dialogs/report-expert.h"
#include "dialogs/report-style.h"
#include "framework/document/summary_info.h"
#include "framework/draw/font_manager.h"
#include "framework/picture/global_dib.h"
#include "platform/draw/bitmap.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "report/formats/default_formats.h"
#include "report/text/text_object.h"
#include "support/folder.h"
#include "text_ids.h"

namespace vr {
namespace {

// The script is queued for a dialog that is not open yet, so this has to be called before the step
// that presses the button which opens it.
void chooseFile(const std::string& path) {
  DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
}

// Switches the measurement system, which the whole process shares, to inches and puts the old one
// back when the scope ends. The order of the members matters: the initializer of before writes
// through now, so now has to be bound first.
struct Inches {
  MeasurementSystem& now = RDDefaultFieldFormats::GetInstance().measurementSystem;
  const MeasurementSystem before = std::exchange(now, MeasurementSystem::Inches);
  ~Inches() { now = before; }
};

Bitmap blueBitmap() {
  Bitmap bitmap(30, 20);
  for (int y = 0; y < bitmap.height(); ++y) std::fill_n(bitmap.row(y), bitmap.width(), 0xFF3680DC);
  return bitmap;
}

// The base class comes first, so the folder exists when the members write into it. The text file
// mixes the three line ends, CR LF, LF and CR, and holds ü as the single byte FC, which is not
// valid UTF-8.
struct Files : TestFolder {
  std::string picture = writeTo("logo.png", writePng(blueBitmap()));
  std::string noPicture = writeTo("letter.txt", "Dear\r\nfriend\nof\rM\xFCnchen");

  std::string writeTo(const char* name, const std::string& bytes) {
    const std::string path = *this / name;
    writeFile(path, bytes);
    return path;
  }
};

}  // namespace

TEST_CASE("A type of labels gives their size, and the user can change it") {
  using enum labelPage::Id;
  const Inches inches;
  ExpertPages expert;
  expert.settings.expertKind = ExpertKind::MailingLabels;
  expert.choose({"Customers.Name"});
  // The inner lambda copies the control and the text, because the script calls it later, when this
  // call has long returned.
  const auto shows = [](uint16_t control, std::string text) {
    return [=](CDialog& page) {
      return page.GetDlgItem(control)->GetWindowText() == text;
    };
  };
  const std::string type = "2 5/8 x 1 in (Letter, 30 labels)";
  expert.play(makeExpertLabelPage, DialogScript(kTemplate)
                                       .expect(shows(kType, "User-Defined Label"))
                                       .step("look", looksRight("expert-label"))
                                       .select(kType, type)
                                       .expect(shows(kWidth, "2.625"))
                                       .expect(shows(kLeft, "0.188"))
                                       .expect(shows(kAcross, "3"))
                                       .check(kAcrossThenDown));
  // A reference into the settings, so the checks after the second run below read what that run has
  // stored.
  SectionLayoutRecord& label = expert.settings.labelLayout;
  CHECK(expert.canFinish);
  // Sizes are kept in 1440ths of an inch: 2.625 x 1440 = 3780. The margin of 270 is 0.1875 inch,
  // which the page shows rounded as 0.188.
  CHECK(label.width == 3780);
  CHECK(label.printingDirection == 0);
  CHECK(expert.settings.labelMargins == PageMargins{270, 270, 720, 720});

  // The page is made anew and finds the type again from the settings. A height of 1.5 inches is
  // stored as 2160, while "3x" is no number, so the width goes back to 2.625. With a size of its
  // own the label no longer has the name of a type.
  expert.play(makeExpertLabelPage, DialogScript(kTemplate)
                                       .expect(shows(kType, type))
                                       .setText(kHeight, "1.5")
                                       .setText(kWidth, "3x")
                                       .expect(shows(kWidth, "2.625"))
                                       .expect(shows(kType, "User-Defined Label")));
  CHECK(label.width == 3780);
  CHECK(label.height == 2160);
  CHECK(label.labelName == "");
  // An empty width leaves the label without a size, and the page reports that the expert cannot
  // finish.
  expert.play(makeExpertLabelPage, DialogScript(kTemplate).setText(kWidth, ""));
  CHECK(!expert.canFinish);
}

TEST_CASE("A report gets a style, a title and a logo") {
  using enum expertStylePage::Id;
  Files files;
  ExpertPages expert;
  const std::string longTitle(100, 'T');
  // The title belongs to the document and not to the settings. The first run does not touch it, so
  // settings.title stays unset, and the second run puts "Sales" into the settings while the
  // document keeps its 100 letters.
  expert.document().GetSummaryInfo()->SetTitle(longTitle);
  chooseFile(files.picture);
  expert.play(makeExpertStylePage,
              DialogScript(kTemplate).select(kStyles, "Shading").press(kPicture).step("look", looksRight()));
  CHECK(expert.settings.styleIndex == 7);
  CHECK(!expert.settings.title);
  // Kept for the second run, where a file that is no picture must leave the logo as it was.
  const Block logo = expert.settings.logoPicture;
  CHECK(IsValidDib(logo));

  // Two answers are needed here, in this order: one for the file dialog and one for the message
  // about the text file.
  chooseFile(files.noPicture);
  DialogScript::answer("", IDOK);
  expert.play(makeExpertStylePage, DialogScript(kTemplate).press(kPicture).setText(kTitle, "Sales"));
  CHECK(expert.settings.logoPicture == logo);
  CHECK(expert.settings.title == "Sales");
  CHECK(expert.document().GetSummaryTitle() == longTitle);
}

TEST_CASE("The style of a report is chosen in a dialog of its own") {
  const struct {
    uint16_t button;
    int32_t style;
  } cases[] = {{IDCANCEL, 2}, {IDOK, 9}};
  // Each pass starts from style 2, so that Cancel can be seen to leave it alone, and OK to replace
  // it by 9.
  for (auto& c : cases) {
    int32_t style = 2;
    // The call below returns only when its dialog has closed, so the whole script, with the button
    // that ends it, is queued beforehand.
    DialogScript(styleExpert::kTemplate)
        .select(styleExpert::kStyles, "Maroon/Teal Box")
        .step("look", looksRight())
        .press(c.button)
        .queue();
    CHECK(RunReportStyleExpert(nullptr, style) == (c.button == IDOK));
    CHECK(style == c.style);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Sections of a form have pictures") {
  using enum formLetterPicturePage::Id;
  Files files;
  ExpertPages expert;
  expert.settings.expertKind = ExpertKind::Form;
  expert.group("Customers.Country");
  chooseFile(files.picture);
  expert.play(makeExpertFormPage,
              DialogScript(kTemplate)
                  .select(formLetterTextPage::kSection, "Group Header #1: Customers.Country")
                  .press(kAdd)
                  .step("look", looksRight()));
  CHECK(expert.settings.groups[0]->content.picture);
  CHECK(expert.canFinish);
  // Here the section is chosen by its position, counted from 0: 2 is the group header that was
  // chosen by name above. Its picture was all that the form had, so deleting it takes away the
  // right to finish.
  expert.play(makeExpertFormPage,
              DialogScript(kTemplate).select(formLetterTextPage::kSection, 2).press(kDelete));
  CHECK(!expert.settings.groups[0]->content.picture);
  CHECK(!expert.canFinish);
}

TEST_CASE("Sections of a form letter have texts with fields") {
  using enum formLetterTextPage::Id;
  ExpertPages expert;
  expert.settings.expertKind = ExpertKind::FormLetter;
  // The field goes in first, then "!" behind it, and Ctrl+Home puts "Dear " in front. GetText
  // shows a field as [], which gives "Dear []!".
  expert.play(makeExpertFormLetterPage, DialogScript(kTemplate)
                                            .select(kSection, "Details ")
                                            .doubleClick(kFields, "Customers")
                                            .select(kFields, "Name")
                                            .press(kAdd)
                                            .keys("!{Ctrl+Home}Dear ")
                                            .step("look", looksRight()));
  CHECK(expert.canFinish);
  CHECK(expert.settings.detailContent.text->GetText() == "Dear []!");
  CHECK(!expert.settings.reportHeaderContent.HasContent());
  // Ctrl+Home and then Shift+Ctrl+End select the whole text, so that kDelete empties the section,
  // and with it the letter.
  expert.play(makeExpertFormLetterPage, DialogScript(kTemplate)
                                            .select(kSection, "Details ")
                                            .press(kAdd)
                                            .keys("{Ctrl+Home}{Shift+Ctrl+End}")
                                            .press(kDelete));
  CHECK(!expert.canFinish);
}

TEST_CASE("Paragraphs of a form letter can be indented") {
  const Inches inches;
  ExpertPages expert;
  expert.settings.expertKind = ExpertKind::FormLetter;
  // The format dialog opens from within the page's script, so its own script has to wait in the
  // queue before that one starts. The indent of 0.5 is read in inches and stored as 0.5 x 1440 =
  // 720.
  DialogScript(textId::textFormat)
      .step(
          "indent",
          onPage(
              DialogScript(paragraphFormatPage::kTemplate).setText(paragraphFormatPage::kLeftIndent, "0.5")))
      .press(IDOK)
      .queue();
  // The format applies to what is selected: after typing, Shift+Ctrl+Home selects back to the
  // start of the text.
  expert.play(makeExpertFormLetterPage, DialogScript(formLetterTextPage::kTemplate)
                                            .keys("{Ctrl+Home}Dear friend{Shift+Ctrl+Home}")
                                            .press(formLetterTextPage::kFormat));
  const RDTextObject& text = *expert.settings.reportHeaderContent.text;
  CHECK(text.GetParagraphs()[0]->GetFormat().leftIndent == 720);
}

TEST_CASE("Each line of an imported text is a paragraph") {
  Files files;
  // Whatever ends a line becomes one \r, and an empty line stays as an empty paragraph, hence the
  // two in a row. The second file starts with the UTF-8 byte order mark, which decides how the
  // rest is read and is not part of the text.
  const struct {
    std::string file, text;
  } cases[] = {{files.noPicture, "Dear\rfriend\rof\rMünchen"},
               {files.writeTo("unicode.txt", "\xEF\xBB\xBFGröße\n\n5 €"), "Größe\r\r5 €"}};
  for (auto& c : cases) {
    ExpertPages expert;
    expert.settings.expertKind = ExpertKind::FormLetter;
    chooseFile(c.file);
    expert.play(makeExpertFormLetterPage,
                DialogScript(formLetterTextPage::kTemplate).press(formLetterTextPage::kImport));
    CHECK(expert.canFinish);
    CHECK(expert.settings.reportHeaderContent.text->GetText() == c.text);
  }
}

}  // namespace vr
