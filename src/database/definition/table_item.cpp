/*
 * Wraps the table and field records of a report's connection in objects that links, lists and the
 * diagram can point to. A table object keeps one field object for each field of its record.
 * Refresh, called again after the record's fields change, matches the two by name, so that
 * pointers to fields that stay remain good. A field object looks its record up anew at each call,
 * by the number that Refresh keeps right. Index lists are built on demand and hold bare pointers
 * to the field objects.
 */
#include "database/definition/table_item.h"

#include <algorithm>
#include <unordered_map>

#include "database/access/opened_tables.h"
#include "database/access/table_driver.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/options/options_store.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint32_t kItemId = 1;  // of all tables and fields of a report; only those of a dictionary differ
// In characters. The text is only shown, and lines that would make it longer are left out.
constexpr int32_t kMostIndexDescriptionLength = 509;

// The values of the option "DisplayDBFieldBy".
enum class DisplayBy : int16_t { Name, Description, NameAndDescription };

DisplayBy chosenDisplay() {
  // The stored number is cast unchecked. A value beyond the three equals none of the cases tested
  // here, so names are shown and sorted by.
  return DisplayBy(GetDatabaseOptions().DisplayDBFieldBy);
}

std::string descriptionOrName(const DBFieldItemBase& field) {
  std::string description = field.GetDescription();
  return description.empty() ? field.GetName() : description;
}

bool precedesByName(const DBFieldItemBase* a, const DBFieldItemBase* b) {
  return QMStrCmpI(a->GetName(), b->GetName()) < 0;
}

bool precedesByDescription(const DBFieldItemBase* a, const DBFieldItemBase* b) {
  return descriptionOrName(*a) < descriptionOrName(*b);
}

}  // namespace

std::string DBDisplayText(std::string_view name, std::string_view description) {
  if (!description.empty() && chosenDisplay() == DisplayBy::Description) return std::string(description);
  // The name "City" with the description "Town" gives "City [Town]".
  if (!description.empty() && chosenDisplay() == DisplayBy::NameAndDescription)
    return std::string(name) + " [" + std::string(description) + "]";
  return std::string(name);
}

DBFieldItemBase* DBFindFieldObject(const DBFieldItems& fields, std::string_view qualifiedName) {
  // The match is exact to the letter: "orders.id" does not find "Orders.ID".
  const auto found = std::ranges::find(fields, qualifiedName, &DBFieldItemBase::GetQualifiedName);
  return found == fields.end() ? nullptr : *found;
}

std::optional<size_t> DBTableItemIndex::FindKeyField(const DBFieldItemBase& field) const {
  // Addresses are compared, not names. A field of the same name in another table is no key field
  // here.
  const auto found = std::ranges::find(keyFields, &field);
  if (found == keyFields.end()) return {};
  return found - keyFields.begin();
}

// ---- Fields

DBFieldItem::DBFieldItem(DBTableRecord& table, uint16_t number)
    : DBFieldItemBase(kItemId), table_(table), name_(table.fields.at(number).name), number_(number) {}

DBFieldItem::~DBFieldItem() {
  NotifyDependents(HintDeleted);
}

const DBFieldRecord& DBFieldItem::GetRecord() const {
  static const DBFieldRecord gone;
  // Between a change of the record's fields and the next Refresh, the number may point at another
  // field or past the end. The name is therefore checked too, and on a mismatch the shared empty
  // record is returned.
  const bool isThere = number_ < table_.fields.size() && table_.fields[number_].name == name_;
  return isThere ? table_.fields[number_] : gone;
}

// ---- Tables

DBTableItem::DBTableItem(DBConnectionRecord& connection, DBTableRecord& table)
    : DBTableItemBase(kItemId), connection_(connection), table_(table) {
  Refresh();
}

DBTableItem::~DBTableItem() {
  // This runs while fields_ is still whole. The fields go afterwards, and each sends a notice of
  // its own.
  NotifyDependents(HintDeleted);
}

bool DBTableItem::LogOnForUse() {
  // After a failure nothing is counted, so a caller that got false must not call ReleaseUse.
  if (DBLocateTableIfNeeded(connection_, table_)) return false;
  ++useCount_;
  return true;
}

void DBTableItem::ReleaseUse() {
  // At 0 the unsigned count would wrap to 65535.
  if (useCount_) --useCount_;
}

DBFieldItems DBTableItem::GetFieldList() {
  DBFieldItems list;
  for (const auto& field : fields_) list.push_back(field.get());
  if (GetDatabaseOptions().SortFieldNames)
    std::ranges::stable_sort(
        list, chosenDisplay() == DisplayBy::Description ? precedesByDescription : precedesByName);
  return list;
}

DBFieldItem* DBTableItem::GetField(uint16_t number) {
  return number < fields_.size() ? fields_[number].get() : nullptr;
}

void DBTableItem::Refresh() {
  // Fields that are left in here go at the end, when the list is right again.
  std::unordered_multimap<std::string, std::unique_ptr<DBFieldItem>> former;
  // Several fields may share a name, hence the multimap: each record field takes out one object.
  for (auto& field : fields_) former.emplace(field->name_, std::move(field));
  fields_.clear();
  for (size_t number = 0; number < table_.fields.size(); ++number) {
    auto kept = former.extract(table_.fields[number].name);
    fields_.push_back(kept ? std::move(kept.mapped())
                           : std::make_unique<DBFieldItem>(table_, uint16_t(number)));
    // A kept object may have moved. When A, B, C becomes C, A, D, the objects of C and A get the
    // numbers 0 and 1, D is made anew and B is deleted.
    fields_.back()->number_ = uint16_t(number);
  }
}

std::vector<DBTableItemIndex> DBTableItem::BuildIndexList() {
  std::vector<DBTableItemIndex> list;
  for (const DBIndexRecord& index : table_.indexes) {
    // An index gets its entry even when no key field is found, because GetIndexDescription uses
    // the place in this list as the index's number.
    DBTableItemIndex& made = list.emplace_back();
    for (const uint16_t key : index.keyFields)
      if (DBFieldItem* field = GetField(key)) made.keyFields.push_back(field);
  }
  return list;
}

std::string DBTableItem::GetIndexText(uint16_t number) const {
  if (number >= table_.indexes.size()) return {};
  const DBIndexRecord& index = table_.indexes[number];
  for (const std::string* text : {&index.expression, &index.tagName, &index.fileName})
    if (!text->empty()) return *text;
  return DBIndexKeyText(table_, index, ",");
}

std::string DBTableItem::GetIndexDescription(const DBFieldItemBase& field) {
  std::string text = field.GetName() + resourceText(textId::isIndexed);
  const std::vector<DBTableItemIndex> indexes = BuildIndexList();
  for (size_t number = 0; number < indexes.size(); ++number) {
    const std::optional<size_t> position = indexes[number].FindKeyField(field);
    if (!position) continue;
    const std::string line =
        QMFormatMessage(textId::indexKey, *position + 1, GetIndexText(uint16_t(number))).value_or("") +
        "\r\n";
    // The line break counts too. With 490 characters so far, a line of 19 still fits and one of 20
    // ends the list, even if a later line were shorter.
    if (QMString::GetLength(text) + QMString::GetLength(line) > kMostIndexDescriptionLength) break;
    text += line;
  }
  return text;
}

bool DBTableItem::IsStoredProcedure() const {
  return table_.isServerTable && table_.kind == TableKind::StoredProcedure;
}

bool DBTableItem::IsOnSameServer(const DBTableItemBase& other) const {
  return other.GetTableRecord() && DBTablesOnSameServer(table_, *other.GetTableRecord());
}

bool DBTableItem::HasJoinOptions() const {
  std::shared_ptr<PhysSQLDriver> driver;
  std::vector<SQLJoinChoice> joins;
  // The order matters: the driver must have been fetched before it is asked. An error from either
  // call answers false.
  return table_.isServerTable && !DBGetTableServerDriver(table_, driver) &&
         !driver->SQLFetchJoinOptionInfo(joins) && !joins.empty();
}

}  // namespace vr
