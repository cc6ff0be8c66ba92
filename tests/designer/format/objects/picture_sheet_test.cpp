/*
 * Tests the page that crops, scales and sizes a picture, where changing one value recalculates the
 * others. PictureInReport holds a picture of known natural size, and its edit method plays scripts
 * on the sheet and submits the change commands after OK. Other tests type values that the page
 * must refuse, and make sure that opening or cancelling the sheet does not round what the picture
 * has.
 */
#include "designer/format/objects/picture_sheet.h"

#include "designer/format/text/played_sheet.h"
#include "dialogs/common-format.h"
#include "dialogs/picture-format.h"
#include "report/objects/blob_object.h"
#include "support/measured_in.h"

using namespace vr;

namespace {

// clang-format off
// clang-format on

DialogScript picturePage() {
  return DialogScript(pictureFormatPage::kTemplate);
}

struct PictureInReport : FormatReport {
  // The natural size is 2 by 1 inches at 1440 units to the inch. Computing with an empty scale
  // then gives the picture that size, without cropping.
  explicit PictureInReport(Size natural = {2880, 1440}) {
    photo.SetNaturalSize(natural);
    photo.ComputeCropScale({});
  }
  void edit(const std::vector<DialogScript>& pages, int button = IDOK) {
    VPictureFormatSheet sheet(nullptr, photo, FormatTab::Picture);
    playSheet(sheet, pages, button);
    if (button == IDOK) must(document().ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  }
  // Being a member with an initializer, the picture is added before the constructor's body runs,
  // and the body already needs it.
  RDBlobFieldObject& photo = add(std::make_unique<RDBlobFieldObject>(&details(), &field("Orders.Photo")));
};

std::function<bool(CDialog&)> edits(std::vector<std::pair<uint16_t, std::string>> expected) {
  return [=](CDialog& page) {
    for (const auto& [id, text] : expected) {
      // Adds the control's id to the message of a failed CHECK, which would otherwise show only
      // the two texts.
      INFO(id);
      CHECK(page.GetDlgItem(id)->GetWindowText() == text);
    }
    return true;
  };
}

}  // namespace

TEST_CASE("crop, scale and size of a picture follow each other") {
  using enum pictureFormatPage::Id;
  const MeasuredIn inches(MeasurementSystem::Inches);
  // Size is what cropping leaves, times the scale, and a scale of 1000 means 100 percent. Cropping
  // 1 inch of 2 leaves 1440, and 50 percent of that is 720, shown as "0.50". A negative crop adds
  // space: 1 inch and 0.5 make 1.5, so a height of 3 inches needs a scale of 200. Typing a width
  // changes only the horizontal scale.
  const struct {
    DialogScript steps;
    PictureScale scale;
    Size size;
  } cases[] = {
      {picturePage().setText(kCropLeft, "0.5").expect(edits({{kWidth, "1.50"}, {kScaleX, "100"}})),
       {{720, 0, 0, 0}},
       {2160, 1440}},
      {picturePage().setText(kCropLeft, "1").setText(kScaleX, "50").expect(edits({{kWidth, "0.50"}})),
       {{1440, 0, 0, 0}, 500},
       {720, 1440}},
      {picturePage().setText(kWidth, "1").expect(edits({{kScaleX, "50"}, {kScaleY, "100"}})),
       {{}, 500},
       {1440, 1440}},
      {picturePage().setText(kCropTop, "-0.5").setText(kHeight, "3").expect(edits({{kScaleY, "200"}})),
       {{0, -720, 0, 0}, 1000, 2000},
       {2880, 4320}},
      {picturePage()
           .setText(kCropBottom, "0.2")
           .setText(kScaleY, "7")
           .press(kReset)
           .expect(edits({{kCropBottom, "0.00"}, {kScaleY, "100"}, {kHeight, "1.00"}})),
       {},
       {2880, 1440}},
  };
  for (const auto& one : cases) {
    PictureInReport report;
    report.edit({one.steps});
    CHECK(report.photo.GetCropScale() == one.scale);
    CHECK(report.photo.GetSize() == one.size);
  }
}

TEST_CASE("the Picture page refuses what leaves nothing of the picture") {
  using enum pictureFormatPage::Id;
  const MeasuredIn inches(MeasurementSystem::Inches);
  // Cropping is refused before the picture is quite gone: 1.9 of 2 inches would leave 0.1 and is
  // already too much. Each case ends with a value that the page accepts.
  const struct {
    uint16_t edit;
    std::string typed, message, better;
  } cases[] = {
      {kCropLeft, "1.9", "Cropping values on left and right sides are too great.", "1"},
      {kCropRight, "3", "Cropping values on left and right sides are too great.", "1"},
      {kCropBottom, "1", "Cropping values on top and bottom are too great.", "0.5"},
      {kScaleX, "0.5", "between 1 and 10000", "20"},
      {kWidth, "101", "between 0.01 and 100", "1"},
      {kCropTop, "a", "Please enter a number.", "0"},
  };
  for (const auto& one : cases) {
    PictureInReport report;
    // The answer is prepared first, because the message comes up during the first OK.
    DialogScript::answer(one.message, IDOK);
    // The sheet is scripted directly here because OK is pressed twice. The first must be refused,
    // leaving the sheet open with the focus in the wrong edit, and the second closes it.
    DialogScript(uint16_t(textId::formatEditor))
        .step("type", onPage(picturePage().setText(one.edit, one.typed)))
        .press(IDOK)
        .expect([&](CDialog&) {
          CHECK(CWnd::GetFocus()->GetDlgCtrlID() == one.edit);
          return true;
        })
        .step("mend", onPage(picturePage().setText(one.edit, one.better)))
        .press(IDOK)
        .queue();
    VPictureFormatSheet sheet(nullptr, report.photo, FormatTab::Picture);
    CHECK(sheet.DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("a picture that nobody changes stays as it is") {
  for (const auto unit : {MeasurementSystem::Inches, MeasurementSystem::Centimetres}) {
    // The edits show two decimals, so reading them back would lose precision. In inches, a crop of
    // 333 units shows as 0.23, which is only about 331. The vertical scale of 3 means 0.3 percent,
    // which is below the least that can be typed.
    const MeasuredIn measured(unit);
    // Nothing of the last one has any size.
    for (const auto& [natural, scale] :
         {std::pair{Size{2880, 1440}, PictureScale{{333, -77, 1, 0}, 333, 3}}, {Size{}, PictureScale{}}}) {
      PictureInReport report(natural);
      report.photo.ComputeCropScale(scale);
      const Size size = report.photo.GetSize();
      // Leaving the page for another and coming back must not store the rounded texts either.
      report.edit({picturePage(), DialogScript(commonPage::kTemplate), picturePage()});
      CHECK(report.photo.GetCropScale() == scale);
      // Reset is pressed after the changes, so Cancel has to undo that as well.
      report.edit({picturePage()
                       .setText(pictureFormatPage::kCropLeft, "0.1")
                       .setText(pictureFormatPage::kWidth, "2")
                       .press(pictureFormatPage::kReset)},
                  IDCANCEL);
      CHECK(report.photo.GetCropScale() == scale);
      CHECK(report.photo.GetSize() == size);
    }
  }
}

TEST_CASE("the Picture page looks right") {
  PictureInReport report;
  // The crop makes the page show a width of 1.50 beside an unchanged height.
  report.edit({picturePage().setText(pictureFormatPage::kCropLeft, "0.5").step("look", looksRight())});
}
