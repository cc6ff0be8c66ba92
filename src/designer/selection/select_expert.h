// The Select Expert: what records and groups a report shows, with a tab for each field that it selects by.
#pragma once
#include "report/definition/selection_editor.h"

namespace vr {

class CWnd;

struct SelectExpertStart {
  RDFieldDefinition* field = nullptr;  // whose condition is shown first; null: that of the first
  bool groupsOnly = false;             // All conditions select groups, as the editor was told.
};

// True: the editor has the new texts. A user who selects by no field yet chooses one first.
bool RunSelectExpert(CWnd* parent, RDReportDefinition&, SelectionEditor&, const SelectExpertStart& = {});

// Asks for a field by which the report can select; without `chosen` null. It counts as used.
FieldReference ChooseSelectionField(CWnd* parent, RDReportDefinition&, const SelectionEditor&);

}  // namespace vr
