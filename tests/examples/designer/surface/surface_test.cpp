// The surface of the designer over new reports, as a person sees and uses it.
#include "designer/surface/surface.h"

#include "client/Application.h"
#include "client/Areas.h"
#include "client/BoxObject.h"
#include "client/LineObject.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "platform/draw/bitmap.h"
#include "platform/window/application.h"
#include "platform/window/picture.h"
#include "platform/window/script_steps.h"
#include "support/dialog_look.h"
#include "support/folder.h"

using namespace vr;
using client::ReportObject;

namespace {

struct Host : DesignHost {
  std::string heard;
  bool run(const std::function<void()>& work) override {
    try {
      work();
      return true;
    } catch (const client::Failure& failure) {
      heard += failure.what() + std::string(" ");
      return false;
    }
  }
  void openSubreport(const client::SubreportObject& subreport) override {
    heard += subreport.SubreportName() + " ";
  }
  void showContextMenu(Point) override { heard += "menu "; }
};

struct Design : CWnd {
  Host host;
  client::Report report = client::Application::create().NewReport();
  Surface surface{host, report};

  Design() {
    REQUIRE(Create(nullptr, {0, 0, 900, 700}, 0));
    ShowWindow();
    REQUIRE(surface.CreateEx(0, "", "", Surface::kStyle, GetClientRect(), this, 1));
    PumpMessages();
  }

  client::Section section(const char* name) const { return report.Sections()[name]; }
  client::TextObject addText(const char* section, const char* text, int32_t left, int32_t top) const {
    const client::TextObject object = this->section(section).AddTextObject(text, left, top);
    return object;
  }
  Point middleOf(const std::string& shown) {
    const std::optional<Rect> place = surface.find(shown);
    CAPTURE(shown);
    REQUIRE(place);
    return {(place->left + place->right) / 2, (place->top + place->bottom) / 2};
  }
  std::string selected() {
    std::string names;
    for (const ReportObject& object : surface.selection.all()) {
      const auto text = object.as<client::TextObject>();
      names += (text ? text.Text() : object.Name()) + " ";
    }
    return names;
  }
  Bitmap picture() {
    PumpMessages();
    surface.UpdateWindow();
    return pictureOf(surface);
  }
  Bitmap freshPicture() {
    surface.Invalidate();
    return picture();
  }
};

bool areEqual(const Bitmap& a, const Bitmap& b) {
  return writePng(a) == writePng(b);
}

}  // namespace

TEST_CASE("Clicks and a rubber band select objects") {
  Design design;
  design.addText("RH", "Title", 300, 100);
  design.addText("D", "One", 300, 0);
  design.addText("D", "Two", 3000, 0);
  design.section("D").AddLineObject(200, 400, 6000, 400).setName("Line");
  writeLook(design.picture(), "surface");
  Surface& surface = design.surface;
  const auto click = [&](const char* shown, uintptr_t keys = 0) {
    clickMouse(surface, design.middleOf(shown), keys);
    return design.selected();
  };
  CHECK(click("Two") == "Two ");
  CHECK(click("Title") == "Title ");
  CHECK(click("One", MK_SHIFT) == "Title One ");
  CHECK(click("Title", MK_SHIFT) == "One ");
  CHECK(click("Line") == "Line ");

  const Rect one = *surface.find("One"), two = *surface.find("Two");
  const Point before{one.left - 5, one.bottom + 8}, after{two.right + 5, two.top + 1};
  dragMouse(surface, {before, {100, 100}, after});
  CHECK(design.selected() == "");  // None lies inside as a whole.
  dragMouse(surface, {{one.left - 5, one.bottom + 3}, {two.right + 5, one.top - 10}});
  CHECK(design.selected() == "One Two ");
  clickMouse(surface, {one.left + 2, one.bottom + 100});
  CHECK(design.selected() == "");
}

TEST_CASE("The surface knows the section that was clicked, and asks its host for menus and subreports") {
  Design design;
  design.section("RF").AddSubreportObject("Inner", 0, 0);
  PumpMessages();
  Surface& surface = design.surface;
  writeLook(design.picture(), "surface-subreport");
  CHECK(surface.section() == design.section("RH"));
  const Rect footer = *surface.find("Page Footer");
  clickMouse(surface, {5, footer.top + 5});  // in the gutter
  CHECK(surface.section() == design.section("PF"));
  clickMouse(surface, design.middleOf("Inner"), 0, true);
  clickMouse(surface, design.middleOf("Inner"), MK_RBUTTON);
  CHECK(design.host.heard == "Inner menu ");
  CHECK(surface.section() == design.section("RF"));
}

TEST_CASE("The picture that notices keep up is the one that is drawn afresh") {
  Design design;
  const client::TextObject title = design.addText("RH", "Größe €", 300, 100);
  const client::TextObject other = design.addText("D", "Other", 1500, 50);
  const client::BoxObject box = design.section("RH").AddBoxObject(200, 60, 5000, 100, design.section("D"));
  design.picture();
  design.surface.selection.set({title.as<ReportObject>()});
  const struct {
    std::string change;
    std::function<void()> make;
  } cases[] = {
      {"moved",
       [&] {
         title.setLeft(2000);
       }},
      {"resized",
       [&] {
         title.setHeight(500);
       }},
      {"another colour",
       [&] {
         other.setTextColor(0xFF);
       }},
      {"with a border",
       [&] {
         other.setHasDropShadow(true);
       }},
      {"another text",
       [&] {
         other.SetText("Another");
       }},
      {"a higher section",
       [&] {
         design.section("PH").setHeight(9000);
       }},
      {"suppressed",
       [&] {
         design.section("PH").setSuppress(true);
       }},
      {"coloured",
       [&] {
         design.section("D").setBackColor(0xC0FFFF);
       }},
      {"another section",
       [&] {
         design.report.Areas()["D"].Sections().Add();
       }},
      {"without it",
       [&] {
         design.report.Areas()["D"].Sections().Delete(2);
       }},
      {"a filled box",
       [&] {
         box.setFillColor(0xFFC0C0);
       }},
      {"deleted",
       [&] {
         design.section("RH").DeleteObject(title);
       }},
      {"scrolled",
       [&] {
         design.surface.SendMessage(WM_VSCROLL, 1);
       }},
      {"zoomed",
       [&] {
         design.surface.setZoom(125);
       }},
      {"scrolled to the side",
       [&] {
         design.surface.SendMessage(WM_HSCROLL, 3);
       }},
  };
  Bitmap before = design.freshPicture();
  for (int number = 0; const auto& one : cases) {
    CAPTURE(one.change);
    one.make();
    const Bitmap kept = design.picture(), fresh = design.freshPicture();
    writeLook(kept, "surface-" + std::to_string(number) + "-kept");
    writeLook(fresh, "surface-" + std::to_string(number) + "-fresh");
    CHECK(areEqual(kept, fresh));
    CHECK(!areEqual(fresh, before));
    before = fresh;
    ++number;
  }
}
