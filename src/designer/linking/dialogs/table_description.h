#pragma once
#include "values/field_type.h"

namespace vr {

class CWnd;
class DBTableItemBase;
class RDReportDefinition;
class TableLinkSet;

// Memos, blobs and pictures have no list of values. Of the types behind TransientMemo, only DateTime has one.
constexpr bool HasBrowsableValues(FieldType type) {
  return type < FieldType::TransientMemo || type == FieldType::DateTime;
}

// "Table Description": the fields and indexes of a table, and the values of a field. Indexes are added and
// deleted only by `indexes`. The row is that of the field that is selected first.
void RunTableDescriptionDialog(CWnd* parent, RDReportDefinition&, DBTableItemBase&,
                               TableLinkSet* indexes = nullptr, int row = 0);

}  // namespace vr
