#include "designer/format/colour_combo.h"

#include "platform/window/choice_dialogs.h"
#include "platform/window/standard_dialogs.h"
#include "report/formats/highlighting.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct ColourStage : Stage {
  ColourStage() : Stage("  droplist 100 ownerdraw w80") {
    open();
    colours.SubclassDlgItem(kTested, *this);
    colours.AddStandardColors();
  }
  std::string chosenName() const { return colours.GetLBText(colours.GetCurSel()); }
  // The user chooses "Custom", and a colour or nothing in the dialog that opens.
  void chooseCustom(std::optional<Color> colour) {
    DialogScript chooser(kColorDialog);
    chooser.expect([&](CDialog& dialog) {
      if (colour) static_cast<CColorDialog&>(dialog).SetCurrentColor(*colour);
      return true;
    });
    chooser.keys(colour ? "{Enter}" : "{Escape}").queue();
    play(DialogScript(kStage).select(kTested, "Custom"));
  }

  VColorComboBox colours;
};

}  // namespace

TEST_CASE("a colour without a row of its own becomes that of \"Custom\"") {
  ColourStage stage;
  const struct {
    uint32_t colour;
    std::string name;
  } cases[] = {{0x000000, "Black"},  {0x0000FF, "Red"},    {0xFFFFFF, "White"},
               {0x123456, "Custom"}, {0xC0C0C0, "Silver"}, {0x123456, "Custom"}};
  for (const auto& one : cases) {
    stage.colours.SelectColor(Color(one.colour));
    CHECK(stage.chosenName() == one.name);
    CHECK(stage.colours.GetColor() == Color(one.colour));
  }
  writeLook(stage, "colour-combo");
}

TEST_CASE("choosing \"Custom\" asks for the colour before the dialog hears of it") {
  ColourStage stage;
  std::optional<Color> heard;
  stage.describe = [&](const Msg& m) {
    if (m.key() == command(kTested, CBN_SELCHANGE)) heard = stage.colours.GetColor();
    return std::string();
  };
  stage.chooseCustom(Color(0x336699));
  CHECK(heard == Color(0x336699));
  stage.play(DialogScript(kStage).select(kTested, "Red"));
  stage.chooseCustom({});
  CHECK(heard == Color(0x0000FF));
  CHECK(stage.chosenName() == "Red");
}
