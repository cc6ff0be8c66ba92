// Writes looks/buttons.png for a person to look at: all buttons normal, pressed and disabled, and all other
// pictures, on a light and on a dark palette, enlarged.
#include <sstream>

#include "framework/controls/image_button.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"
#include "platform/window/picture.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
// sheetOfPictures tells the state of a button by its number. A row has 14 buttons, so the ranges
// cannot meet.
constexpr uint16_t kPressedIds = 200, kDisabledIds = 300;

// Numbers the buttons onwards from id. The width at the end belongs to the labelled button, and
// the line break starts the next row.
std::string rowOfButtons(std::string_view title, uint16_t id) {
  std::string row = "text \"" + std::string(title) + "\"";
  auto add = [&](const std::string& text) {
    row += " button " + std::to_string(id++) + " \"" + text + "\"";
  };
  for (std::string name : {"FFNEWFORMULA", "FFEDITFORMULA", "MOVESECTIONUP", "MOVESECTIONDOWN", "COPY"})
    add("IZ;" + name);
  for (int line = 0; line < 8; ++line)
    add("IZP1,16,15," + std::to_string(line % 2) + ";LINEWIDTH" + std::to_string(line / 2 + 1));
  add("IZL;COPY;&Copy");
  return row + " w45\n  ";
}

// A row for the pictures and one for the icons that pictures.res names.
std::string rowsOfPictures() {
  std::string rows, kind;
  std::istringstream lines(readFile(resourceFolder() + "/pictures.res"));
  for (std::string line; std::getline(lines, line);) {
    if (line == "pictures" || line == "icons") {
      // Drops the s, so that the heading becomes the word for a single control.
      kind = line.substr(0, line.size() - 1);
      rows += "\n  alone";
    }
    if (line.find(".xpm") == line.npos) continue;
    // An entry is indented by two, and its name runs up to the next blank.
    std::string name = line.substr(2, line.find(' ', 2) - 2);
    auto picture = LoadBitmap(name, kind == "icon" ? FileKind::Icon : FileKind::Picture);
    REQUIRE_MESSAGE(picture, name);
    // Turns pixels roughly into the units of the dialog, rounded up: a picture of 20 gets 14.
    rows += " " + kind + " \"" + name + "\" " + std::to_string(picture->width() * 2 / 3 + 1) + "x20";
  }
  return rows;
}

Bitmap sheetOfPictures() {
  Stage stage("button 1 \"OK\"\n  " + rowOfButtons("Normal", kTested) + rowOfButtons("Pressed", kPressedIds) +
              rowOfButtons("Disabled", kDisabledIds) + rowsOfPictures());
  stage.open();
  for (CWnd* control : stage.children()) {
    auto* button = dynamic_cast<QMImageButton*>(control);
    // The higher range is asked first, because its numbers are also beyond the start of the
    // pressed ones.
    if (button && button->GetDlgCtrlID() >= kDisabledIds)
      button->EnableWindow(false);
    else if (button && button->GetDlgCtrlID() >= kPressedIds)
      button->SetState(true);
  }
  PumpMessages();
  // Reports each fault and goes on, so one run names them all.
  for (auto& fault : layoutFaults(stage)) FAIL_CHECK(fault);
  for (auto& fault : missingPictures(stage)) FAIL_CHECK(fault);
  return pictureOf(stage);
}
}  // namespace

TEST_CASE("all pictures can be read, and their buttons find room") {
  constexpr int kEnlarged = 3;
  useDarkPalette(true);
  const Bitmap dark = sheetOfPictures();
  useDarkPalette(false);
  const Bitmap light = sheetOfPictures();
  // The loop below reads both sheets by the measures of the light one, so it must not start if
  // they differ.
  REQUIRE((dark.width() == light.width() && dark.height() == light.height()));

  Bitmap both(light.width() * kEnlarged, 2 * light.height() * kEnlarged);
  for (int y = 0; y < both.height(); ++y) {
    // Light fills the upper half and dark the lower. With sheets 100 high, y = 450 is row 150, and
    // the remainder 50 is the row of the dark sheet.
    const uint32_t* row = (y < both.height() / 2 ? light : dark).row(y / kEnlarged % light.height());
    for (int x = 0; x < both.width(); ++x) both.row(y)[x] = row[x / kEnlarged];
  }
  writeLook(both, "buttons");
}
