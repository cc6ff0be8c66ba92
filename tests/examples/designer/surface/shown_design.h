// A surface over a new report, as a person sees and uses it.
#pragma once
#include "client/Application.h"
#include "client/DSection.h"
#include "client/ReportObjects.h"
#include "client/Sections.h"
#include "client/TextObject.h"
#include "designer/surface/surface.h"
#include "examples/designer/surface/compared_design.h"
#include "platform/window/application.h"
#include "platform/window/picture.h"
#include "platform/window/script_steps.h"
#include "support/dialog_look.h"

using namespace vr;
using client::ReportObject;

// Stands in for the program around the surface and writes down what it is asked, each entry with a
// space behind it. A test that expects no failure checks that heard is still empty.
struct Host : DesignHost {
  std::string heard;
  // Only client failures are caught and turned into false; other exceptions still end the test.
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

// The order of the members matters: surface is built from host and report, so it comes after them
// and is destroyed before them.
struct ShownDesign : CWnd {
  Host host;
  const client::Report report;
  Surface surface{host, report};

  explicit ShownDesign(client::Report opened = client::Application::create().NewReport())
      : report(std::move(opened)) {
    // If a window can't be made, REQUIRE throws out of the constructor, and the test ends before
    // it uses the surface.
    REQUIRE(Create(nullptr, {0, 0, 900, 700}, 0));
    ShowWindow();
    REQUIRE(surface.CreateEx(0, "", "", Surface::kStyle, GetClientRect(), this, 1));
    PumpMessages();
  }

  client::Section section(const char* name) const { return report.Sections()[name]; }
  client::TextObject addText(const char* section, const char* text, int32_t left, int32_t top) const {
    // The parameter hides the method of the same name, hence this->.
    const client::TextObject object = this->section(section).AddTextObject(text, left, top);
    return object;
  }
  Point middleOf(const std::string& shown) {
    const std::optional<Rect> place = surface.find(shown);
    CAPTURE(shown);
    // Ends the test when nothing of that name is shown, so the place is read only if there is one.
    REQUIRE(place);
    return {(place->left + place->right) / 2, (place->top + place->bottom) / 2};
  }
  static Rect contentOf(const client::Object& shown) {  // twips, in its section
    Rect r;
    shown.as<client::DReportObject>().getContentRect(r.left, r.top, r.right, r.bottom);
    return r;
  }
  static std::string placeOf(const client::Object& shown) {  // "D 300,50"
    const Point at = contentOf(shown).topLeft();
    return shown.as<ReportObject>().Parent().as<client::DSection>().getAbbreviation() + " " +
           std::to_string(at.x) + "," + std::to_string(at.y);
  }
  int32_t undoSteps() const { return undoStepsOf(surface.design()); }
  std::string nextUndo() const {
    bool can = false;
    std::string name;
    // Only the name is used. It starts out empty and stays so when there is nothing to undo.
    surface.design().canUndo(can, name);
    return name;
  }
  // Twips count from the section's upper left corner. At normal zoom {1200, 120} is 80 pixels to
  // the right and 8 below it. The section must be shown, since its place is used unchecked.
  Point placeIn(const char* section, Point twips) {
    const Rect band = *surface.find(section);
    return surface.scale().toPixels(Rect{twips.x, twips.y, 0, 0}).moved(band.topLeft()).topLeft();
  }
  std::string selected() {
    std::string names;
    for (const ReportObject& object : surface.selection.all()) {
      // The cast gives an empty object for what is no text, and then the name is used instead.
      const auto text = object.as<client::TextObject>();
      names += (text ? text.Text() : object.Name()) + " ";
    }
    return names;
  }
  // Waiting messages are handled first, as they may invalidate more. UpdateWindow then repaints
  // only what is invalid, so a part that was wrongly left out keeps its old look.
  Bitmap picture() {
    PumpMessages();
    surface.UpdateWindow();
    return pictureOf(surface);
  }
  // Everything is invalidated first, so this is the picture that the kept one has to match.
  Bitmap freshPicture() {
    surface.Invalidate();
    return picture();
  }
};
