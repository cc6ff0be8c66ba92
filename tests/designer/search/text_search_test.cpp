/*
 * Checks which report objects a search in the designer finds, and in which order. SearchedReport
 * listens for the notice that tells the host what to select and collects the object names, so a
 * test compares plain strings. DesignerFind keeps its place between calls, which makes the order
 * of the steps part of each expectation. Whole word, match case and the display settings are
 * shared options; the fixture therefore frees them at both ends.
 */
#include "designer/search/text_search.h"

#include "framework/draw/font_manager.h"
#include "framework/options/options_store.h"
#include "report/definition/change.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/stage.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Notes what the host is told to select: the names of the objects, and "|" behind each notice.
struct SearchedReport : TestReport {
  SearchedReport() {
    FreeOptions();
    onChange = [this](int32_t code, QMChangeData* notice) {
      // Other changes come through the same callback, and the cast below is only right for this
      // code.
      if (code != ChangeFindResult) return;
      for (RDReportObject* object : static_cast<FindResultNotice*>(notice)->found)
        addWord(selected, object->GetName());
      addWord(selected, "|");
    };
    stage.open();
  }
  ~SearchedReport() { FreeOptions(); }

  RDReportObject& add(RDSection& section, std::unique_ptr<RDReportObject> object, std::string name,
                      Point at) {
    RDReportObject& added = section.AddObject(std::move(object));
    added.SetName(std::move(name));
    added.SetRect({at.x, at.y, at.x + 900, at.y + 200});
    return added;
  }
  RDReportObject& addText(RDSection& section, std::string_view text, std::string name, Point at) {
    return add(section, RDTextObject::CreateWithText(&section, text, font()), std::move(name), at);
  }
  RDReportObject& addShownField(std::string_view field, std::string name, Point at) {
    // The parameter hides the method of the same name, hence the this->.
    return add(details(), std::make_unique<RDFieldObject>(&details(), &this->field(field), font()),
               std::move(name), at);
  }
  LogicalFont* font() const { return definition().GetFontManager()->GetFont({.face = "Arial", .size = 200}); }

  // Empties the record as it is read, so each check sees only the notices since the last one.
  std::string takeSelected() { return std::exchange(selected, {}); }

  Stage stage{"text \"Report\""};
  std::string selected;
};

}  // namespace

TEST_CASE("Find Next and Mark All tell the host what shows the text, in reading order") {
  // The objects are added out of order on purpose. In reading order they are Title, in an earlier
  // section, then Top, Other, Left and Right, the last two at the same height.
  SearchedReport report;
  RDSection& details = report.details();
  report.addText(details, "Sales", "Right", {1000, 300});
  report.addText(details, "sales tax", "Left", {0, 300});
  report.addText(details, "presales", "Top", {2000, 0});
  report.addText(details, "Total", "Other", {0, 100});
  report.addText(*report.definition().GetSection(AreaKind::Report), "Sales 2001", "Title", {5000, 900});

  constexpr const char* kPassed = "Passed end of the file";
  constexpr const char* kNothing = "The string 'Profit' was not found.";
  struct Step {
    const char* text;
    bool down;
    const char* selected;
    std::vector<const char*> boxes;
  };
  // One finder serves all steps. After Other, "sales" upwards gives Top. The vain search for
  // "Profit" does not move the place, so the next step up gives Title, and one more passes the end
  // and comes back at Right.
  DesignerFind find(report.document());
  for (const Step& step : {
           Step{"sales", true, "Title |", {}},
           {"sales", true, "Top |", {}},
           {"sales", true, "Left |", {}},
           {"sales", false, "Top |", {}},
           {"Total", true, "Other |", {}},
           {"Total", true, "Other |", {kPassed}},  // the only match
           {"sales", false, "Top |", {}},
           {"Profit", true, "", {kPassed, kNothing}},
           {"sales", false, "Title |", {}},
           {"sales", false, "Right |", {kPassed}},
       }) {
    CAPTURE(step.text);
    // The boxes are modal, so their answers must be queued before the search, in the order in
    // which they appear.
    for (const char* text : step.boxes) DialogScript::answer(text, IDOK);
    find.FindNext(report.stage, step.text, step.down);
    CHECK(report.takeSelected() == step.selected);
    CHECK(DialogScript::failures() == "");
  }

  find.MarkAll(report.stage, "sales");
  // Mark All reports all matches in a single notice, hence the one bar at the end.
  CHECK(report.takeSelected() == "Title Top Left Right |");
  GetRecentStringList().wholeWord = true;
  find.MarkAll(report.stage, "sales");
  // "presales" has no word boundary before "sales", and Top drops out.
  CHECK(report.takeSelected() == "Title Left Right |");
  GetRecentStringList().matchCase = true;
  find.MarkAll(report.stage, "sales");
  // Both options are on now, which leaves only "sales tax" in small letters.
  CHECK(report.takeSelected() == "Left |");
  DialogScript::answer("The string 'Profit' was not found.", IDOK);
  find.MarkAll(report.stage, "Profit");
  CHECK(report.takeSelected() == "");

  // Objects are listed as they were added, so entry 1 is Left; the search begins behind it and
  // reaches Right without passing the end.
  DesignerFind(report.document(), details.GetObjects()[1]).FindNext(report.stage, "Sales", true);
  CHECK(report.takeSelected() == "Right |");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The text of an object is what the designer shows of it") {
  SearchedReport report;
  report.addShownField("Orders.Amount", "Field", {0, 0});
  addCrossTab(report.details(), {.rows = {"Customers.Country"}, .summaries = {"Orders.Quantity"}}, {0, 500})
      .SetName("Grid");
  DesignerFind find(report.document());
  const auto marked = [&](const char* text) {
    // Queued for every text, though the box comes only when nothing is found.
    DialogScript::answer("was not found", IDOK);
    find.MarkAll(report.stage, text);
    // Takes away the complaint about an answer that was not needed, which would otherwise fail a
    // later check.
    static_cast<void>(DialogScript::failures());
    return report.takeSelected();
  };
  CHECK(marked("amount") == "Field |");
  // The field shows its short name, so the name with its table is not found.
  CHECK(marked("orders.amount") == "");
  CHECK(marked("row #") == "Grid |");     // a heading
  CHECK(marked("quantity") == "Grid |");  // a cell
  CHECK(marked("field") == "");

  // With names shown, the object's own name replaces the field's name as the text to search.
  GetNewReportOptions().ShowObjectsNames = true;
  CHECK(marked("field") == "Field |");
  CHECK(marked("amount") == "");
  GetNewReportOptions().ShowObjectsNames = false;

  // A suppressed section is still searched as long as the designer shows hidden sections; with
  // that option off, its objects are no longer found.
  report.details().GetDesignOptions().edit().suppress = true;
  CHECK(marked("amount") == "Field |");
  GetNewReportOptions().ShowHiddenSectionInEditWin = false;
  CHECK(marked("amount") == "");
}
