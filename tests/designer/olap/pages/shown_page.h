// A page of the OLAP expert over a grid of the star's cube, as the user sees it.
#pragma once
#include "designer/olap/expert/expert_page.h"
#include "engine/servers/server_report.h"
#include "olap/cubes/slice_condition.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/olap_grid.h"
#include "support/stage.h"

namespace vr {

// The grid shows products by years; Region and Measures are sliced. The report has their tables too.
struct OlapPages : LinkedReport {
  OlapPages() {
    for (const char* dimension : {"Region", "Measures"})
      tables.addServerTable(dimension, {{.serverName = star.definition, .database = "Sales"}}, dimension,
                            "XQSOLAP.DLL");
    addOlapGrid(details(), star,
                {.rows = {{"Product", 1, 2}}, .columns = {{"Date", 2, 2}}, .heading = {"Region"}});
    must(data.Start());
    stage.open();
  }

  // Shows the page, plays the script, and goes on to another one. False: the page stayed, and is cancelled.
  bool play(OlapPageMaker make, const DialogScript& script) { return play(make, script, data); }
  bool play(OlapPageMaker make, const DialogScript& script, OLAPGridExpertData& edited) {
    auto* page = dynamic_cast<VOLAPExpertPage*>(make(&stage, edited));
    REQUIRE(page);
    REQUIRE(page->CreateChild(&stage));
    stage.PlaceOver(kTested, *page);
    must(page->RefreshPage());
    page->ShowWindow();
    script.run(*page);
    PumpMessages();
    const bool left = page->SendMessage(EXPERT_MSG_MAY_LEAVE);
    page->DestroyWindow();
    CHECK(DialogScript::failures() == "");
    return left;
  }

  // "Region Measures=Orders": sliced dimensions, with the members' names.
  std::string slices() const {
    std::string text;
    for (const auto& slice : data.choice().slices) {
      const std::string& member = slice->GetMemberName();
      const size_t name = member.rfind('\\');
      addWord(text,
              slice->GetDimensionName() +
                  (slice->IsFieldDriven() ? "" : "=" + member.substr(name == member.npos ? 0 : name + 1)));
    }
    return text;
  }

  Star star;
  ReportExpertInfo settings{&document()};
  OLAPGridExpertData data{settings};
  Stage stage{"list 100 w346 h199"};
};

// The rows of a list, with blanks between.
inline std::string rowsOf(CDialog& dialog, uint16_t list) {
  auto& box = *dialog.item<CListBox>(list);
  std::string text;
  for (int row = 0; row < box.GetCount(); ++row) addWord(text, box.GetText(row));
  return text;
}

}  // namespace vr
