// A person changes a report in every way, and takes it all back: the designer shows it as it was.
#include <map>

#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "designer/looks.h"
#include "designer_user.h"
#include "dialogs/border-format.h"
#include "dialogs/chart-expert.h"
#include "dialogs/common-format.h"
#include "dialogs/format-pages.h"
#include "dialogs/grouping.h"
#include "dialogs/line-format.h"
#include "dialogs/sort-order.h"
#include "dialogs/text-font-format.h"
#include "examples/designer/surface/compared_design.h"
#include "text_ids.h"
#include "varied_report.h"

using namespace vr;

namespace {

// The pages are worked through in the order given, and OK is pressed once after the last, so what
// was set on several pages is confirmed together.
DialogScript sheet(uint16_t caption, const std::vector<DialogScript>& pages) {
  DialogScript script(caption);
  for (const DialogScript& page : pages)
    script.step("page " + std::to_string(page.templateId()), onPage(page));
  return script.press(IDOK);
}

class ChangedDesign {
 public:
  explicit ChangedDesign(DesignWindow& window) : window_(window) {}

  // Without all, found.empty() lets in only the first object of the kind, in the order of the
  // sections. The result replaces the selection, and is empty if the report has no such object.
  void select(VRObjectKind kind, bool all = false) {
    std::vector<client::ReportObject> found;
    for (const client::Section& section : window_.report().Sections())
      for (const client::Object& object : section.ReportObjects())
        if (const auto one = object.as<client::ReportObject>(); one.Kind() == kind && (all || found.empty()))
          found.push_back(one);
    window_.surface()->selection.set(std::move(found));
  }
  // In the menu, with what is done in the dialog that opens.
  void choose(const char* command, std::optional<DialogScript> dialog = {}) {
    // The script has to be queued before the command runs, as the dialog opens while the command
    // is carried out.
    if (dialog) dialog->queue();
    CHECK(chooseInMenu(command)(window_));
  }
  void format(VRObjectKind kind, bool all, const std::vector<DialogScript>& pages) {
    select(kind, all);
    choose("Format|Format...", sheet(textId::formatEditor, pages));
  }
  // Clicks at half the height of the band: one from 100 to 140 is hit at 120. The band must be on
  // the surface, because value() throws when find has nothing.
  void clickOn(const char* band) {
    const Rect place = window_.surface()->find(band).value();
    clickMouse(*window_.surface(), {window_.surface()->origin().x + 20, (place.top + place.bottom) / 2});
  }
  // Sends one WM_CHAR for each byte, so the text has to be plain ASCII. The object is still being
  // edited on return.
  void write(const char* text) {
    select(vrTextObject);
    Surface& surface = *window_.surface();
    const client::ReportObject object = surface.selection.only();
    surface.editText(object, surface.find(object.Name()).value().topLeft());
    for (const char* c = text; *c; ++c) surface.SendMessage(WM_CHAR, uintptr_t(*c));
  }

 private:
  DesignWindow& window_;
};

}  // namespace

// Makes the changes of the table in turn and keeps a picture after each under the number of undo
// steps reached. Then it goes back step by step to zero and forward again to the highest number,
// comparing wherever that number has a picture.
TEST_CASE("Changes of all kinds are undone to the beginning, and redone, to the pixel") {
  using enum drawingPage::Id;
  const TestFolder folder;
  saveVariedReport(folder.path);
  DesignWindow window(folder / "varied.rpt");
  ChangedDesign d(window);
  // The order matters, as later changes build on earlier ones: groups are sorted once there is
  // one, and the text objects are deleted when no other change needs them.
  const std::pair<const char*, std::function<void()>> kChanges[] = {
      {"border",
       [&] {
         d.format(vrFieldObject, false,
                  {DialogScript(borderPage::kTemplate).select(borderPage::kLeftLineStyle, "Single")});
       }},
      {"several fields",
       [&] {
         d.format(vrFieldObject, true,
                  {DialogScript(textFontPage::kTemplate)
                       .select(textFontPage::kColour, "Red")
                       .check(textFontPage::kUnderline)});
       }},
      {"text",
       [&] {
         d.format(vrTextObject, false,
                  {DialogScript(commonPage::kTemplate).select(commonPage::kAlignment, "Right"),
                   DialogScript(paragraphFormatPage::kTemplate).setText(paragraphFormatPage::kSpacing, "2")});
       }},
      {"line",
       [&] {
         d.format(vrLineObject, false, {DialogScript(kTemplate).press(kWidest)});
       }},
      {"box",
       [&] {
         d.format(vrBoxObject, false, {DialogScript(kTemplate).press(kWidest)});
       }},
      {"write",
       [&] {
         d.write(" that goes on and on, and needs a second line");
       }},
      {"bold",
       [&] {
         d.select(vrTextObject);
         d.choose("Format|Bold");
       }},
      {"larger",
       [&] {
         d.select(vrFieldObject, true);
         setFontSize(window, 14);
       }},
      {"centred",
       [&] {
         d.select(vrFieldObject, true);
         d.choose("Format|Alignment|Center");
       }},
      {"new field",
       [&] {
         // The command leaves the insertion waiting, and the click on the band places the field,
         // so both belong to one change.
         d.choose("Insert|Unbound Field|Number");
         d.clickOn("Report Header");
       }},
      {"subtotal",
       [&] {
         d.select(vrFieldObject);
         d.choose("Insert|Subtotal...",
                  sheet(textId::insertSubtotalCaption, {DialogScript(subtotalPage::kTemplate)}));
       }},
      {"grand total",
       [&] {
         d.select(vrFieldObject);
         d.choose("Insert|Grand Total...",
                  sheet(textId::insertGrandTotalCaption, {DialogScript(grandTotalPage::kTemplate)}));
       }},
      {"group",
       [&] {
         d.choose("Insert|Group...",
                  sheet(textId::insertGroupCaption,
                        {DialogScript(groupPage::kTemplate).select(groupPage::kField, "id")}));
       }},
      {"sorted groups",
       [&] {
         // This dialog is scripted by its own template and not through sheet(), so it presses OK
         // itself. It needs the group that was inserted just before.
         d.choose(
             "Report|Sort Groups...",
             DialogScript(groupSortExpert::kTemplate).select(groupSortExpert::kType, "Top N").press(IDOK));
       }},
      {"chart",
       [&] {
         d.choose("Insert|Chart...",
                  sheet(textId::chartExpert, {DialogScript(chartExpertDataPage::kTemplate)}));
       }},
      {"section",
       [&] {
         d.clickOn("Report Header");
         d.choose("Format|Section|Insert Below");
       }},
      {"hidden section",
       [&] {
         // Selects nothing itself: it works on what the change before has left selected, so the
         // two must stay next to each other.
         d.choose("Format|Section|Suppress (No Drill-Down)");
       }},
      {"order",
       [&] {
         d.select(vrFieldObject);
         d.choose("Format|Order|Bring to Front");
       }},
      {"copy",
       [&] {
         d.select(vrTextObject);
         d.choose("Edit|Copy");
         d.choose("Edit|Paste");
       }},
      {"deleted",
       [&] {
         d.select(vrTextObject, true);
         d.choose("Edit|Delete");
       }},
  };

  // How the design looks at each length of the history. What was written is a step for each letter.
  std::map<int32_t, Bitmap> looks;
  // Numbers without a picture are passed over: if typing 45 letters leads from 5 steps to 50,
  // there is nothing to compare from 6 to 49. FAIL_CHECK lets the test go on after a difference.
  const auto compare = [&] {
    const auto look = looks.find(undoStepsOf(window.design()));
    if (look == looks.end()) return;
    const Bitmap now = designOf(window);
    if (areEqual(now, look->second)) return;
    writeLook(now, "designer-undone");
    FAIL_CHECK("another picture at step " << look->first);
  };
  sit(window, steps()
                  .step("change", doing([&] {
                          // Size and zoom are settled before the first picture, since the pictures
                          // are compared by pixel and either would alter them.
                          window.MoveWindow({0, 0, 1100, 800});
                          window.surface()->setZoom(50);  // Most of the report can be seen.
                          looks.emplace(0, designOf(window));
                          for (const auto& [name, change] : kChanges) {
                            CAPTURE(std::string(name));
                            const int32_t before = undoStepsOf(window.design());
                            change();
                            CHECK(DialogScript::failures() == "");
                            // The number must grow: emplace keeps what is already stored under a
                            // number and would drop the new picture.
                            CHECK(undoStepsOf(window.design()) > before);
                            looks.emplace(undoStepsOf(window.design()), designOf(window));
                          }
                          writeLook(designOf(window), "designer-changed");
                        }))
                  .step("undo", doing([&] {
                          // The condition lowers left after testing it, so the body sees the
                          // number that should remain: from 3 steps it expects 2, 1 and 0.
                          for (int32_t left = undoStepsOf(window.design()); left--;) {
                            window.design().performUndo();
                            CHECK(undoStepsOf(window.design()) == left);
                            compare();
                          }
                        }))
                  .step("redo", doing([&] {
                          while (undoStepsOf(window.design()) < looks.rbegin()->first) {
                            window.design().performRedo();
                            compare();
                          }
                        }))
                  .step("leave", leave()));
}

TEST_CASE("A step of the history that belongs to another tab shows that tab") {
  DesignWindow window;
  client::SubreportObject subreport;
  client::TextObject inside;
  // isSubreport is captured by value, as the returned check runs after this call has ended. A
  // report with a parent is a subreport.
  const auto isIn = [&](bool isSubreport) {
    return [&, isSubreport](CDialog&) {
      return window.surface() && bool(window.report().Parent()) == isSubreport;
    };
  };
  // The design is asked for when the step runs, not when it is built, so it is that of the tab
  // shown then.
  const auto move = [&](int32_t left) {
    return doing([&, left] {
      const client::DReport design = window.design();
      const client::ReportObject object = inside.as<client::ReportObject>();
      design.startChangingReportObjects(vrMoveReportObject);
      design.moveOneReportObject(object, object.Parent().as<client::Section>(), left, 0, {}, 0, 0);
      design.endChangingReportObjects();
    });
  };
  // Left goes from 0 to 1000 by the move, back to 0 by Ctrl+Z and to 1000 again by Ctrl+Y. The
  // main report is shown before the undo, and the tab closed before the redo, so that each key has
  // to bring the subreport back.
  sit(window, steps()
                  .step("insert", doing([&] {
                          subreport = window.report().Sections()["RH"].AddSubreportObject("Best", 0, 0);
                          inside = subreport.OpenSubreport().Sections()["RH"].AddTextObject("Inside", 0, 0);
                          window.openSubreport(subreport);
                        }))
                  .step("move", move(1000))
                  .step("go", doing([&] { window.showMainReport(); }))
                  .keys("{Ctrl+Z}")
                  .expect(isIn(true))
                  .expect([&](CDialog&) { return inside.Left() == 0; })
                  .step("close the tab", doing([&] { window.closeSubreport(); }))
                  .expect(isIn(false))
                  .keys("{Ctrl+Y}")
                  .expect(isIn(true))
                  .expect([&](CDialog&) { return inside.Left() == 1000; })
                  .step("leave", leave()));
}
