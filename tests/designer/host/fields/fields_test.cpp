// What a design host does with fields, sections and areas.
#include "client/Area.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/DArea.h"
#include "client/DDatabaseFieldDefinition.h"
#include "client/DFieldDefinition.h"
#include "client/DFormulaFieldDefinition.h"
#include "client/DParameterFieldDefinition.h"
#include "client/DReport.h"
#include "client/DRunningTotalFieldDefinition.h"
#include "client/DSection.h"
#include "client/FieldObject.h"
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "designer/formula/editor_frame.h"
#include "designer/grouping/grouped_orders.h"
#include "dialogs/enter-field-name.h"
#include "dialogs/list-choice.h"
#include "dialogs/parameters.h"
#include "dialogs/running-total.h"
#include "report/objects/object_format.h"
#include "support/handles.h"

using namespace vr;
using client::DReport;
using client::DSection;

namespace {

// Drives fields and sections through client handles as a design host does, while scripts that were
// queued beforehand answer the dialogs. EditedFields holds two handles on one document, one for
// the ordinary report interface and one for the design interface, so an edit made through one is
// read back through the other. A script must be queued before the call that opens its dialog;
// DialogScript::failures() tells afterwards whether scripts and dialogs matched. The tests cover
// renaming, deleting, refused deletions, editors that open, and section edits with their undo.
struct EditedFields : GroupedOrders {
  client::Report report = handleOf<client::Report>(document());
  DReport design = handleOf<DReport>(document());
  client::Section section(const char* name) { return report.Sections()[name]; }
  // Puts a condition on whichever object was added to the report footer last, so callers add the
  // object they mean first. The footer must hold at least one, since the index is the count less
  // one.
  void suppressLastInFooter(std::string condition) {
    const RDSection& section = *definition().GetSection(AreaKind::Report, 0, 0, false);
    RDReportObject& object = *section.GetObjects()[section.GetObjects().GetSize() - 1];
    RDReportObjectFormat format(*object.GetObjectFormat());
    format.SetFormula(ObjectAttribute::Suppress, conditional(kFlagAttribute, std::move(condition)));
    must(object.SetObjectFormat(format));
  }
  std::string sections() {
    std::string names;
    // The blank after each abbreviation lets one string show both the set of sections and their
    // order, as in "RH PH Da Db RF PF ".
    for (const client::Section& one : report.Sections()) names += one.as<DSection>().getAbbreviation() + ' ';
    return names;
  }
};

}  // namespace

TEST_CASE("Fields with names of their own are renamed and deleted alike") {
  using enum runningTotalExpert::Id;
  EditedFields s;
  s.report.FormulaFields().Add("One", "1");
  s.report.ParameterFields().Add("One", vrNumberField);
  // Formulas and parameters can be added by a call, but the running total here is made in its
  // expert, so the script has to name it and choose the field that it sums up.
  DialogScript(kTemplate)
      .setText(kName, "One")
      .expand(kFields, "Orders")
      .select(kFields, "id")
      .press(kTakeSummarized)
      .press(IDOK)
      .queue();
  s.design.newRunningTotalField(0);
  const auto formula = s.report.FormulaFields()[1].as<client::DFormulaFieldDefinition>();
  const auto parameter = s.report.ParameterFields()[1].as<client::DParameterFieldDefinition>();
  const auto total = s.report.RunningTotalFields()[1].as<client::DRunningTotalFieldDefinition>();
  // The three kinds of field have differently named methods on separate client types, so lambdas
  // bring them into one shape. Each names lambda looks at the count first and gives an empty
  // string when the collection has no first element to ask.
  const struct {
    std::function<void()> rename, remove;
    std::function<std::string()> names;
  } cases[] = {
      {[&] { formula.renameFormula(0); }, [&] { formula.deleteFormula(); },
       [&] {
         return s.report.FormulaFields().Count() ? s.report.FormulaFields()[1].FormulaFieldName() : "";
       }},
      {[&] { parameter.renameParameterField(0); }, [&] { parameter.deleteParameterField(); },
       [&] {
         return s.report.ParameterFields().Count() ? s.report.ParameterFields()[1].ParameterFieldName() : "";
       }},
      {[&] { total.renameRunningTotalField(0); }, [&] { total.deleteRunningTotalField(); },
       [&] {
         return s.report.RunningTotalFields().Count()
                    ? s.report.RunningTotalFields()[1].RunningTotalFieldName()
                    : "";
       }},
  };
  for (const auto& [rename, remove, names] : cases) {
    // The dialog is cancelled first: the call then returns normally and the old name has to stay.
    DialogScript(fieldNameDialog::kTemplate).press(IDCANCEL).queue();
    rename();
    CHECK(names() == "One");
    DialogScript(fieldNameDialog::kTemplate).setText(fieldNameDialog::kName, "Other").press(IDOK).queue();
    rename();
    CHECK(names() == "Other");
    remove();  // Nobody uses it, so nobody is asked.
    CHECK(names() == "");
    // Undo restores the field as "Other", not as "One": the deletion is a step of its own and
    // leaves the earlier renaming alone.
    s.design.performUndo();
    CHECK(names() == "Other");
    s.design.performRedo();
    CHECK(names() == "");
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Who deletes a field that is used is asked, and its objects go too") {
  EditedFields s;
  s.report.FormulaFields().Add("Next", "{Orders.id} + 1");
  s.section("RF").AddFieldObject("{@Next}", 0, 0);
  s.suppressLastInFooter("{@Next} = 0");  // The format goes with its object.
  const auto next = s.report.FormulaFields()[1].as<client::DFormulaFieldDefinition>();
  CHECK(next.as<client::DFieldDefinition>().getFieldFullName() == "@Next");
  // With No as the answer the deletion is given up as a whole, so the field object in the footer
  // still counts as 1 afterwards.
  DialogScript::answer("The field '@Next' is being used", IDNO);
  next.deleteFormula();
  CHECK(s.section("RF").ReportObjects().Count() == 1);
  DialogScript::answer("The field '@Next' is being used", IDYES);
  next.deleteFormula();
  CHECK(s.section("RF").ReportObjects().Count() == 0);
  CHECK(s.report.FormulaFields().Count() == 0);
  // The client handle outlives the field that it stood for. A further call through it has to
  // report E_POINTER.
  CHECK(failureOf([&] { next.deleteFormula(); }) == "E_POINTER");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A field that a group, a total or a selection needs stays, and so do its objects") {
  const struct {
    const char* what;
    std::function<void(const client::Report&)> use;
    const char* suppress = nullptr;  // what the case adds
  } cases[] = {
      {"a total",
       [](auto& report) {
         report.Sections()["RF"].AddSummaryFieldObject("{@Next}", vrSTSum, 0, 0);
       }},
      {"another formula",
       [](auto& report) {
         report.FormulaFields().Add("After", "{@Next} + 1");
         report.Sections()["RF"].AddFieldObject("{@After}", 0, 0);
       }},
      {"a cross-tab",
       [](auto& report) {
         report.Sections()["RF"].AddCrossTabObject(0, 600).RowGroups().Add("{@Next}");
       }},
      {"the selection",
       [](auto& report) {
         report.setRecordSelectionFormula("{@Next} > 1");
       }},
      {"an order",
       [](auto& report) {
         report.RecordSortFields().Add(report.FormulaFields()[1], vrAscendingOrder);
       }},
      {"the format of a text", [](auto& report) { report.Sections()["RF"].AddTextObject("Last", 0, 0); },
       "{@Next} = 0"},
  };
  for (auto& c : cases) {
    CAPTURE(c.what);
    EditedFields s;
    s.report.FormulaFields().Add("Next", "{Orders.id} + 1");
    // A field object alone would not prevent the deletion, as it goes along once the user agrees.
    // What makes the difference here is the further use that the case adds next.
    s.section("RF").AddFieldObject("{@Next}", 3000, 0);
    c.use(s.report);
    // The condition must land on the text that the case has just added, the last object in the
    // footer. On the field object itself it would vanish together with that object and block
    // nothing.
    if (c.suppress) s.suppressLastInFooter(c.suppress);
    // Counted after the case has added its use, because four of the six cases put something more
    // into the footer. A refused deletion has to leave all of that in place.
    const int32_t shown = s.section("RF").ReportObjects().Count();
    DialogScript::answer("The field '@Next' could not be deleted", IDOK);
    s.report.FormulaFields()[1].as<client::DFormulaFieldDefinition>().deleteFormula();
    CHECK(s.section("RF").ReportObjects().Count() == shown);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("Each kind of field opens its editor, and a column shows its data") {
  EditedFields s;
  s.report.FormulaFields().Add("Next", "{Orders.id} + 1");
  s.report.ParameterFields().Add("From", vrNumberField);
  const auto column = s.section("D").ReportObjects()[1].as<client::FieldObject>().Field();
  DialogScript::answer("none", IDOK);  // From now on, dialogs without a script are cancelled.
  // The answer for "none" was not used, which counts as a failure. Reading the failures also
  // clears them, so the checks below find just the message of their own dialog.
  CHECK(DialogScript::failures() != "");
  const auto opens = [](uint16_t dialog, const std::function<void()>& open) {
    // A dialog that gets cancelled is no error for the host: the call that opened it has to return
    // without one.
    CHECK(failureOf(open) == "");
    CHECK(DialogScript::failures() == "dialog " + std::to_string(dialog) + " was not expected\n");
  };
  opens(FormulaEditorFrame::kFrame,
        [&] { s.report.FormulaFields()[1].as<client::DFormulaFieldDefinition>().editFormula(0); });
  opens(parameterDialog::kTemplate,
        [&] { s.report.ParameterFields()[1].as<client::DParameterFieldDefinition>().editParameterField(0); });
  opens(fieldDataList::kTemplate, [&] { column.as<client::DDatabaseFieldDefinition>().browseData(0); });
}

TEST_CASE("Sections come, merge, hide and go, and undo brings them back") {
  EditedFields s;
  const std::string before = s.sections();
  const DSection details = s.section("D").as<DSection>();
  details.insertSectionBelow();
  CHECK(s.sections() == "RH PH Da Db RF PF ");
  // Merging takes the lower section back into the upper one, so the details are a single "D" again
  // and not "Da Db".
  details.mergeSectionBelow();
  CHECK(s.sections() == before);
  details.insertSectionBelow();
  // This time the section behind the handle goes, and the one that was inserted below it remains
  // as "D". From here on the section is looked up by name again, since details stands for the
  // deleted one.
  details.deleteSection();
  CHECK(s.sections() == before);
  // The details have just one section left, and that one cannot be deleted.
  CHECK(failureOf([&] { s.section("D").as<DSection>().deleteSection(); }) == "Invalid section.");
  s.section("PH").as<DSection>().showHideSection();
  CHECK(s.section("PH").Suppress());
  s.section("RH").Parent().as<client::DArea>().showHideArea();
  CHECK(s.section("RH").Parent().HideForDrillDown());
  // Six steps are taken back: insert, merge, insert, delete, hide the section and hide the area.
  // The refused deletion must not have left a step, or the first insertion would still stand
  // afterwards.
  s.design.performUndoEx(6);
  CHECK(s.sections() == before);
  CHECK_FALSE(s.section("PH").Suppress());
  CHECK(s.section("PH").as<DSection>().getFullName() == s.section("PH").Name());
  RDSection& unseen = *addSubreport(s.document()).GetSections()[0];  // No object shows it.
  CHECK(handleOf<DSection>(*unseen.GetProxy()).getFullName() == unseen.GetName());
}
