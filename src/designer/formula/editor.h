// Opens the formula editor for the places where formulas live, and for SQL expressions. All answer whether
// the user has saved and closed it. While another editor is open they answer false at once.
//
// A formula without a name, such as that of an object's format, is changed in place, and the caller makes the
// command. Named fields are saved by commands of the editor.
#pragma once
#include "framework/base/error.h"
#include "report/fields/field_reference.h"

namespace vr {

class CWnd;
class RDFieldManager;
class RDReportDefinition;
class RDSQLExpressionFieldDefinition;
struct FormulaRole;

// With an error the caret stands at its place, and it is shown at once: also in an editor that is open
// already.
bool EditFormulaOfObject(CWnd* parent, RDFormulaFieldDefinition&, QMErrorInfoPtr error = {});

// An empty slot gets a new formula with that role. Afterwards it is empty if the text is, and after Cancel as
// before.
bool EditConditionalFormula(CWnd* parent, FormulaReference& slot, RDFieldManager*, const FormulaRole&);

// The user can go on to other formulas, and make new ones. With `isNew` the formula is a draft: it stays only
// if it is saved, and saving makes another object of it. One without a text may be gone even after OK. So
// find the result by its name.
bool EditNamedFormula(CWnd* parent, RDFormulaFieldDefinition&, bool isNew = false);
bool EditRunningTotalFormula(CWnd* parent, RDFormulaFieldDefinition&, bool isNew = false);
// For a selection formula, which keeps its syntax. It may be a copy that stands in no list of the report.
// Always answers 0, also after Cancel. The report is not needed, since the formula knows it.
ErrorCode EditSelectionFormulaInEditor(CWnd* parent, RDReportDefinition&, RDFormulaFieldDefinition&);
bool EditSQLExpression(CWnd* parent, RDSQLExpressionFieldDefinition&, bool isNew = false,
                       QMErrorInfoPtr error = {});

}  // namespace vr
