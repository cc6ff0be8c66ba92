/*
 * Shows the values of one field in a modal dialog and, if the caller passes a place for it, hands
 * back the value that was picked. A cube's field goes to browseMembers. The values of other fields
 * are read under a wait cursor, then listed below a prompt that tells the field's type. The rows
 * are built in the order of the values, so the index of the chosen row also finds its value.
 */
#include "designer/common/browse_field.h"

#include "designer/common/field_values.h"
#include "designer/common/list_choice.h"
#include "designer/fields/field_list_item.h"
#include "framework/app/message.h"
#include "platform/window/wait_cursor.h"
#include "report/fields/database_field.h"
#include "report/fields/sample_length.h"
#include "report/fields/type_word.h"
#include "text_ids.h"

namespace vr {
namespace {

// The sample's length counts the end of the text, which people do not.
std::string describeType(const RDFieldDefinition& field) {
  const std::string type = resourceText(typeWord(field.GetValueType()));
  const auto text = field.GetValueType() == FieldType::String
                        ? QMFormatMessage(textId::valueTypeAndLength, type, sampleLengthOf(field) - 1)
                        : QMFormatMessage(textId::valueTypeLine, type);
  return text.value_or("");
}

}  // namespace

bool BrowseFieldData(CWnd* parent, RDFieldDefinition& field, ValueBytes* chosen, bool severalMembers) {
  if (!CanBrowseField(field)) return false;
  if (field.IsOlapField()) {
    const MemberBrowsing manner = !chosen          ? MemberBrowsing::Look
                                  : severalMembers ? MemberBrowsing::ChooseSeveral
                                                   : MemberBrowsing::ChooseOne;
    if (auto e = browseMembers(parent, static_cast<RDOLAPDatabaseFieldDefinition&>(field), manner))
      QMReportError(e, parent);
    return false;
  }
  const std::string name = field.GetFormulaName();
  if (name.empty()) return false;

  BrowsedValues values;
  bool hasAll = true;
  ErrorCode failure;
  {
    // The block ends before a message or the dialog appears, so the wait cursor is gone by the
    // time the user has to answer.
    const CWaitCursor waiting;
    failure = ReadFieldValues(field, {}, values, &hasAll);
  }
  // A formula may have no values to list; the dialog still tells its type.
  if (failure && field.IsDatabaseField()) {
    QMReportUnlessCancelled(failure, parent);
    return false;
  }

  std::vector<ListChoiceRow> rows;
  for (const BrowsedValue& value : values) rows.push_back({value.text});
  std::string prompt = describeType(field);
  if (!hasAll) prompt += '\n' + resourceText(kMoreValuesThanRead);
  // No row is selected at first. If none is picked the dialog answers false, so a -1 never gets as
  // far as the index below.
  int row = -1;
  const auto layout = chosen ? ListChoiceTemplate::PasteData : ListChoiceTemplate::Done;
  // The dialog runs before `chosen` is tested, so a caller that only wants to look at the values
  // sees it too.
  if (!RunListChoiceDialogText(parent, name, std::move(prompt), rows, row, layout) || !chosen) return false;
  *chosen = values[size_t(row)].value;
  return !chosen->IsNull();  // A memo has none to take over.
}

bool BrowseFieldDataFromList(CWnd* parent, VFieldListItem* item, ValueBytes* chosen, bool severalMembers) {
  RDFieldDefinition* field = item ? item->GetField() : nullptr;
  return field && BrowseFieldData(parent, *field, chosen, severalMembers);
}

}  // namespace vr
