// A report with subreports over the same tables, and what links them.
#pragma once
#include "designer/experts/subreport/links_page.h"
#include "framework/document/history.h"
#include "framework/draw/font_manager.h"
#include "platform/window/script_steps.h"
#include "report/bands/layout_edits.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "support/dialog_look.h"
#include "support/field_uses.h"
#include "support/orders_report.h"
#include "support/test_report.h"

namespace vr {

// clang-format off
// clang-format on

struct LinkedReport : TestReport {
  // Puts the definition, its database and its name in place first, then an object in the details
  // section that refers to the definition by subdocument number. The name is what a dialog script
  // picks in the list of subreports, so two subreports of one report need different names.
  RDSubreportObject& addSubreport(std::string name) {
    RDReportDefinition& made = vr::addSubreport(document());
    TestDatabase tables(made.GetDatabaseDefinition());
    made.GetDocument()->SetReportName(std::move(name));
    return static_cast<RDSubreportObject&>(
        InsertObject(definition(),
                     std::make_unique<RDSubreportObject>(
                         &details(), definition().GetFontManager()->GetFont({.face = "Arial", .size = 180}),
                         Color{}, made.GetDocument()->GetSubdocumentNumber()),
                     details(), {0, 0, 1000, 200}));
  }

  // "Orders.Id > ?Pm-Orders.Id = Orders.Id, Orders.Amount > ?Most | selection | selection of groups |
  // parameters"
  static std::string describe(const RDSubreportObject& object) {
    std::string text;
    // A subreport may have no collection of links at all; it then reads the same as an empty one,
    // " |  |  |".
    if (object.GetPromptingVarLinks())
      for (auto& link : object.GetPromptingVarLinks()->GetLinks()) {
        text += (text.empty() ? "" : ", ") + link->GetMainReportField()->GetFormulaName() + " > " +
                link->GetParameterField()->GetFormulaName();
        // A link by which nothing is selected has no subreport field and ends after the parameter,
        // as in "Orders.Quantity > ?Most".
        if (link->GetSubreportField()) text += " = " + link->GetSubreportField()->GetFormulaName();
      }
    const RDReportDefinition& subreport = *object.GetSubreportDefinition();
    text += " | " + subreport.GetRecordSelectionFormula()->GetFormulaText() + " | " +
            subreport.GetGroupSelectionFormula()->GetFormulaText() + " |";
    // Takes in parameters that no link feeds, so one that is left behind after a link goes still
    // shows.
    for (const RDFieldDefinition* parameter : subreport.GetFieldManager().GetFields(FieldKind::Parameter))
      text += " " + parameter->GetName();
    return text;
  }

  // The records of the report and its subreports, and which fields they use.
  std::string everything() const {
    // Undo tests compare this text as a whole, so a field use that is not restored fails them even
    // when the records match.
    std::string all = save() + usesOf(fields());
    for (const RDSubreportObject* object : definition().GetSubreportObjects()) {
      RDReportDefinition& subreport = *object->GetSubreportDefinition();
      all += recordsOf(subreport) + usesOf(subreport.GetFieldManager());
    }
    return all;
  }
};

}  // namespace vr
