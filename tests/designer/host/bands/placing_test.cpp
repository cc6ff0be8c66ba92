// What a design host places in the sections of a report.
#include "client/DReport.h"
#include "client/DReportObject.h"
#include "client/DSection.h"
#include "client/ReportObjects.h"
#include "designer/experts/crosstab/expert_ids.h"
#include "dialogs/cross-tab.h"
#include "dialogs/format-pages.h"
#include "dialogs/insert-subreport.h"
#include "framework/options/options_store.h"
#include "platform/ole/ole.h"
#include "platform/window/script_steps.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "report/fields/field_definition.h"
#include "report/objects/drawing_object.h"
#include "report/text/text_object.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/test_report.h"
#include "text_ids.h"

using namespace vr;
using client::DSection;

namespace {

// Gives the sections and fields of a test report as the handles a design host works with, each
// taken from the object's proxy, and sums up the report in strings that can be compared before and
// after a step.
struct Hosted : TestReport {
  DSection design(RDSection& section) const { return handleOf<DSection>(*section.GetProxy()); }
  DSection design(AreaKind kind) const { return design(*definition().GetSection(kind)); }
  client::Section handle(RDSection& section) const { return handleOf<client::Section>(*section.GetProxy()); }
  client::FieldDefinition fieldHandle(const char* name) const {
    return handleOf<client::FieldDefinition>(*field(name).GetProxy());
  }
  std::string nextUndo() const {
    std::string name;
    return document().GetUndoName(name) ? name : "";
  }
  // "Country 100,50 Country 100,0": the texts and fields in all sections, with their places.
  std::string objects() const {
    std::string all;
    for (RDSection* section : definition().GetSections())
      for (const auto& object : section->GetObjects()) {
        const Point at = object->GetPosition();
        all += section->GetAbbreviation() + " " + object->GetName() + " " + std::to_string(at.x) + "," +
               std::to_string(at.y) + "; ";
      }
    return all;
  }
};

}  // namespace

// Everything goes into the report header, where a field gets no heading, so one insertion leaves
// exactly one object to look at.
TEST_CASE("Each insertion is one step, with the announced size") {
  Hosted report;
  RDSection& section = *report.definition().GetSection(AreaKind::Report);
  const DSection design = report.design(section);
  const client::FieldDefinition field = report.fieldHandle("Customers.Country");
  const auto announced = handleOf<client::DReport>(report.document());
  const auto end = report.handle(report.details());
  // Where measure is given, it asks the report for the default size, which the placed object must
  // then have. The line and the box leave it empty, because their size comes from the arguments.
  // The box starts in the report header and ends in the details.
  const struct {
    const char* undo;
    std::function<void()> insert;
    std::function<void(int32_t&, int32_t&)> measure = {};
  } kRows[] = {
      {"Insert Field", [&] { design.insertFieldObject(field, 300, 50); },
       [&](int32_t& x, int32_t& y) {
         announced.getFieldDefaultSize(field, x, y);
       }},
      {"Insert Field", [&] { design.insertSpecialVarObject(vrSVTPageNumber, 300, 50); },
       [&](int32_t& x, int32_t& y) {
         announced.getSpecialVarDefaultSize(vrSVTPageNumber, x, y);
       }},
      {"Insert Field", [&] { design.insertUnboundField(300, 50, vrDateField); },
       [&](int32_t& x, int32_t& y) {
         announced.getUnboundFieldDefaultSize(vrDateField, x, y);
       }},
      {"Insert Text Object", [&] { design.insertTextObject(300, 50); },
       [&](int32_t& x, int32_t& y) {
         announced.getTextObjectDefaultSize(x, y);
       }},
      {"Insert Line",
       [&] {
         design.insertLineObject(300, 50, 3000, 50, {});
       }},
      {"Insert Box",
       [&] {
         design.insertBoxObject(300, 50, 3000, 20, end);
       }},
  };
  for (const auto& [undo, insert, measure] : kRows) {
    CAPTURE(undo);
    const std::string before = report.objects();
    insert();
    REQUIRE(section.GetObjects().GetSize() == 1);
    const RDReportObject& placed = *section.GetObjects()[0];
    CHECK(placed.GetPosition() == Point{300, 50});
    if (measure) {
      Size size;
      measure(size.cx, size.cy);
      CHECK(placed.GetSize() == size);
    }
    CHECK(report.nextUndo() == undo);
    const std::string after = report.objects();
    // The redo proves that the step can be repeated, and the last undo empties the section again
    // for the next row, which requires a single object.
    must(report.document().Undo());
    CHECK(report.objects() == before);
    must(report.document().Redo());
    CHECK(report.objects() == after);
    must(report.document().Undo());
  }
}

// Each round places two fields, one by the design handle and one by the section's handle. The
// first two sizes are thus for 0 degrees and the last two for 90, and sizes[2] must be sizes[0]
// with width and height exchanged, as sizes[3] must be sizes[1].
TEST_CASE("A new field whose text is turned is as high as another one is wide") {
  // This refers to the options shared by all new objects, so the old values are kept to be put
  // back.
  NewObjectFormat& options = *GetNewObjectOptions().GetFormatEntry(int(FieldType::String));
  const NewObjectFormat before = options;
  std::vector<Size> sizes;
  for (const int16_t rotation : {0, 90}) {
    options.Rotation = rotation;
    Hosted report;
    report.design(report.details()).insertFieldObject(report.fieldHandle("Customers.Name"), 0, 0);
    report.handle(report.details()).AddFieldObject("{Customers.Name}", 3000, 0);
    for (const auto& object : report.details().GetObjects()) sizes.push_back(object->GetSize());
    CHECK(report.details().GetHeight() >= sizes.back().cy);
  }
  // Comes before the REQUIRE, which on failure would leave the test at once, with the rotation
  // still set for the tests after it.
  options = before;
  REQUIRE(sizes.size() == 4);
  for (size_t i : {0, 1}) CHECK(sizes[i + 2] == Size{sizes[i].cy, sizes[i].cx});
}

TEST_CASE("A special field that there is not is refused") {
  Hosted report;
  const DSection details = report.design(AreaKind::Detail);
  // One value is too low and one too high. Both must fail with this text and place nothing.
  for (int type : {-1, vrSVTPageNofM + 1})
    CHECK(failureOf([&] { details.insertSpecialVarObject(VRSpecialVarType(type), 0, 0); }) ==
          "This field name is not known.");
  CHECK(report.objects() == "");
}

TEST_CASE("A field in the details gets a heading, unless the user or the section wants none") {
  const bool before = GetNewObjectOptions().InsertHeadings;
  Hosted report;
  // Counts the objects by the semicolon that objects() puts after each. A single undo must remove
  // the heading along with its field, so both belong to one step.
  const auto insert = [&](RDSection& section) {
    const std::string empty = report.objects();
    report.design(section).insertFieldObject(report.fieldHandle("Customers.Country"), 300, 0);
    const auto count = std::ranges::count(report.objects(), ';');
    must(report.document().Undo());
    CHECK(report.objects() == empty);
    return count;
  };
  RDSection& details = report.details();
  // The two are the field and its heading. In the report header, in a section set to underlay, or
  // with the option off, there is only the field.
  CHECK(insert(details) == 2);
  CHECK(insert(*report.definition().GetSection(AreaKind::Report)) == 1);
  details.GetDesignOptions().edit().underlaySection = true;
  CHECK(insert(details) == 1);
  details.GetDesignOptions().edit().underlaySection = false;
  GetNewObjectOptions().InsertHeadings = false;
  CHECK(insert(details) == 1);
  GetNewObjectOptions().InsertHeadings = before;
}

TEST_CASE("A section is never lower than its objects") {
  Hosted report;
  const DSection details = report.design(AreaKind::Detail);
  details.insertTextObject(300, 400);
  const int32_t least = details.getMinimumSectionHeight();
  details.changeSectionHeight(2000);
  CHECK(report.details().GetHeight() == 2000);
  CHECK(report.nextUndo() == "Section Height");
  // A height below the minimum is not refused but raised to it: 10 is asked for, and the section
  // gets what getMinimumSectionHeight() returned.
  details.changeSectionHeight(10);
  CHECK(report.details().GetHeight() == least);
}

TEST_CASE("What is copied is pasted, and an empty clipboard is no failure") {
  Hosted report;
  RDSection& details = report.details();
  const DSection design = report.design(details);
  clearClipboard();
  // Called on the interface itself, since S_FALSE is a success code and has to be told apart from
  // S_OK here.
  CHECK(design.get()->pasteObject(0, 0, 0, 0, nullptr, 0, 0) == S_FALSE);
  design.insertTextObject(300, 0);
  handleOf<client::DReportObject>(*details.GetObjects()[0]->GetProxy()).copyToClipboard();
  // The pasted object takes the rectangle given here, not the place or size of the copied one.
  design.pasteObject(900, 100, 2000, 300, {}, 0, 0);
  REQUIRE(details.GetObjects().GetSize() == 2);
  CHECK(details.GetObjects()[1]->GetContentRect() == Rect{900, 100, 2000, 300});

  // The handle is kept beyond the deletion, so that a second one can be tried with it: an object
  // that is no longer in the section must be refused.
  const auto object = handleOf<client::ReportObject>(*details.GetObjects()[1]->GetProxy());
  design.DeleteObject(object);
  CHECK(details.GetObjects().GetSize() == 1);
  CHECK(report.nextUndo() == "Clear");
  CHECK(failureOf([&] { design.DeleteObject(object); }) == "E_INVALIDARG");
  clearClipboard();
}

TEST_CASE("A line that is pasted without an end section ends where its rectangle does") {
  Hosted report;
  RDSection& details = report.details();
  const DSection design = report.design(details);
  design.insertLineObject(300, 50, 700, 50, {});
  handleOf<client::DReportObject>(*details.GetObjects()[0]->GetProxy()).copyToClipboard();
  // The copied line runs 400 to the right, and so does this rectangle, from 900 to 1300. With no
  // end section given, the line ends in the section it is pasted into.
  design.pasteObject(900, 100, 1300, 100, {}, 0, 0);
  const auto& pasted = static_cast<RDDrawingObject&>(*details.GetObjects()[1]);
  CHECK(pasted.GetContentRect() == Rect{900, 100, 1300, 100});
  // The second pair of parentheses makes this one value for the macro, which cannot take apart an
  // expression with &&.
  CHECK((pasted.endPoint == Point{1300, 100} && pasted.GetEndSection() == &details));
  clearClipboard();
}

TEST_CASE("Nonsense is refused") {
  Hosted report, other;
  const DSection design = report.design(AreaKind::Detail);
  // Among them are a field of another report, a blob as an unbound field, a line that runs from
  // right to left, and a box whose end section is the report's first and not one below the
  // details.
  const std::function<void()> calls[] = {
      [&] { design.insertFieldObject({}, 0, 0); },
      [&] { design.insertFieldObject(other.fieldHandle("Customers.Country"), 0, 0); },
      [&] { design.insertTextObject(INT32_MAX, 0); },
      [&] { design.insertUnboundField(0, 0, vrBlobField); },
      [&] { design.insertLineObject(300, 0, 200, 0, {}); },
      [&] { design.insertBoxObject(0, 0, 100, 100, report.handle(*report.definition().GetSections()[0])); },
      [&] { design.insertSubreport(987654, 0, 0, {}, {}); },
  };
  for (const auto& call : calls) CHECK(failureOf(call) == "E_INVALIDARG");
  CHECK(failureOf([&] { design.insertOleObject(0, 0); }) != "");
  CHECK(failureOf([&] { design.insertSubreport(0, 0, 0, 5, {}); }) != "");
  CHECK(report.objects() == "");
}

TEST_CASE("The dialogs for cross-tabs, subreports and hyperlinks place what they make, and Cancel nothing") {
  using namespace cross_tab_expert;
  const TestFolder folder;
  {
    // The block lets the document go once it is saved, before the hyperlink dialog is given the
    // path of the file.
    const Kept<RDReportDocument> linked = RDReportDocTemplate::GetInstance().CreateNewDocument();
    REQUIRE(linked->OnNewDocument());
    must(linked->SaveToFile(folder / "linked.rpt", false));
  }
  Hosted report;
  const DSection header = report.design(AreaKind::Report);
  const std::string before = report.nextUndo();
  // Each script is queued just before the call that opens its dialog, because the call returns
  // only when the dialog is closed. After three cancels there must be no object and the same undo
  // entry as before.
  DialogScript(crossTabSheet::kTemplate).press(IDCANCEL).queue();
  header.insertCrossTab(0, 300, 50);
  DialogScript(insertSubreportSheet::kTemplate).press(IDCANCEL).queue();
  header.insertSubreport(0, 300, 50, {}, {});
  DialogScript(textId::formatHyperlink).press(IDCANCEL).queue();
  header.insertHyperLinks(0, 300, 50);
  CHECK(DialogScript::failures() == "");
  CHECK(report.objects() == "");
  CHECK(report.nextUndo() == before);

  DialogScript(crossTabSheet::kTemplate)
      .step("fields", onPage(DialogScript(crossTabFieldsPage::kTemplate)
                                 .expand(kTree, "Customers")
                                 .click(kTree, "Country")
                                 .press(crossTabFieldsPage::kAddRow)
                                 .expand(kTree, "Orders")
                                 .click(kTree, "Amount")
                                 .press(crossTabFieldsPage::kAddSummary)))
      .press(IDOK)
      .queue();
  header.insertCrossTab(0, 300, 50);
  // WM_KICKIDLE is the message with which MFC lets a modal dialog refresh its controls when idle.
  // The script sends it itself, so that the sheet has taken in the typed path before OK is
  // pressed.
  DialogScript(textId::formatHyperlink)
      .step(
          "file",
          onPage(DialogScript(hyperlinkPage::kTemplate).setText(hyperlinkPage::kText, folder / "linked.rpt")))
      .step("enabled", [](CDialog& sheet) { return !sheet.SendMessage(WM_KICKIDLE); })
      .press(IDOK)
      .queue();
  // The answer is set beforehand, as the question comes up during the call below. Saying yes also
  // costs the undo step of the cross-tab, so the undo name is empty at the end.
  DialogScript::answer("not possible to undo", IDYES);
  header.insertHyperLinks(0, 300, 2000);
  CHECK(DialogScript::failures() == "");
  // Asked for at 300,2000, the subreport is found at 340,2040, whereas the cross-tab stands
  // exactly where it was asked for.
  CHECK(report.objects() == "RH CrossTab1 300,50; RH Subreport1 340,2040; ");
  REQUIRE(report.definition().GetSubreportObjects().size() == 1);
  CHECK(report.document().GetSubreport(0)->GetReportName() == "linked.rpt");
  CHECK(report.nextUndo() == "");  // A subreport cannot be taken back.
}
