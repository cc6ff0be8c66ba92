// How the user changes what a report selects. Each change is a command, so it can be undone.
#pragma once
#include "designer/selection/select_expert.h"

namespace vr {

// Opens the Select Expert, or the formula editor where a selection cannot be shown as conditions. False: the
// user has cancelled the expert, or was told what is wrong. But the answer is true when the user cancels the
// choice between the two formulas. Nothing but tests heeds it.
bool EditSelectionFormula(CWnd* parent, RDReportDefinition&, const SelectExpertStart& = {});

// Opens the formula editor for one of the two. 0 also after Cancel.
ErrorCode EditSelectionAsText(CWnd* parent, RDReportDefinition&, SelectionEditor::Selection);

// Gives the report the texts of the editor, past its history. A text that doesn't compile is kept, and
// answers why.
ErrorCode WriteSelections(RDReportDefinition&, const SelectionEditor&);

}  // namespace vr
