/*
 * Joins one table into the read of a document and fetches its records, either in sequence or by a
 * key taken from the parent's current record. The links come first: SetLink gathers their fields
 * and indexes, and PrepareLink checks them and gives the key its parts. LayOut then places the
 * fields in the table's records, and Open opens the table for the chosen indexes. While reading,
 * the parent's values pass through keyValues_, whose buffers the key was given during preparation,
 * so these must stay where they are.
 */
#include "database/documents/read_node.h"

#include <algorithm>

#include "database/documents/document_fields.h"

namespace vr {
namespace {

template <class List, class More>
void appendAll(List& list, const More& more) {
  list.insert(list.end(), more.begin(), more.end());
}

DBValueShape keyShapeOfField(const DBTableField& field) {
  return {field.GetPhysFieldInfo().type, field.GetKeyLength()};
}

DBValueShape keyShapeOfField(const DictField& field) {
  if (const DBTableField* physical = field.GetPhysicalField()) return keyShapeOfField(*physical);
  return {field.GetValueType(), field.GetLength()};
}

}  // namespace

// A table that is open without having been opened here belongs to another read.
DBReadNode::~DBReadNode() {
  // Open sets opened_ before it tries, so a table left open by a failed attempt is closed here
  // too.
  if (opened_ && table.IsOpen()) (void)table.CloseDataFile();
  if (!table.IsOpen()) table.ClearFlatRecordLayout();
  table.ReleaseFieldsAndIndexes();
}

// ---- The place in the join

void DBReadNode::ResetLink() {
  level = kUnjoinedLevel;
  parent = nullptr;
  linkPosition = 0;
  fromFields_.clear();
  toFields_.clear();
  toIndexes_.clear();
}

// The first link settles the parent, the lookup type and the join type. A later one only adds its
// fields and indexes, and a link that is not accepted leaves the node as it was.
void DBReadNode::SetLink(DBReadNode& from, DictLink& link, size_t position) {
  if (!parent) {
    parent = &from;
    linkPosition = position;
    lookupType = link.GetLookupType();
    joinType_ = link.GetJoinType();
    partialMatch_ = link.GetPartialMatch();
  } else if (parent == &from && table.IsServerSource() && !link.GetToIndexArray().empty()) {
    partialMatch_ = false;  // Several links make one key, which must match as a whole.
  } else {
    return;
  }
  // From-fields and to-fields grow side by side, so that equal positions make a pair; PrepareLink
  // compares their counts and prepareKey their shapes.
  appendAll(fromFields_, link.GetFromFieldArray());
  appendAll(toFields_, link.GetToKeyFields());
  appendAll(toIndexes_, link.GetToIndexArray());
}

bool DBReadNode::LinksPlainFields() const {
  return std::ranges::all_of(fromFields_, [this](const DictField* field) {
    return field->GetPhysicalField() && &field->GetPhysicalField()->GetOwner() == &parent->table;
  });
}

// Needs a linked node for which LinksPlainFields holds: a formula has no physical field to
// dereference, and value() throws for a field that its table does not know.
SQLQueryLink DBReadNode::BuildLinkDescriptor() const {
  SQLQueryLink link{.join = joinType_, .partialMatch = partialMatch_};
  for (const DictField* field : fromFields_)
    link.fromFields.push_back(parent->table.FindField(*field->GetPhysicalField()).value());
  for (const DBTableField* field : toFields_) link.toFields.push_back(table.FindField(*field).value());
  return link;
}

// ---- Opening

ErrorCode DBReadNode::PrepareLink() {
  description = table.BuildDataFileInfo();
  indexes = table.BuildIndexInfo();
  if (!IsLinked()) return 0;
  if (toIndexes_.empty()) return QMSetError(error::linkIndexMissing);
  for (const DBTableIndex* index : toIndexes_) {
    const std::optional<uint16_t> number = table.FindIndex(*index);
    if (!number) return QMSetError(error::dictionaryIntegrityError);
    indexes.chosen.push_back(*number);
  }
  // An index on an expression offers no to-fields to count against. Otherwise two from-fields with
  // one to-field are refused.
  const bool keyIsExpression = IsLookedUp() && toFields_.empty();
  if (!keyIsExpression && toFields_.size() != fromFields_.size()) return QMSetError(error::sqlLinkFieldCount);
  return IsLookedUp() ? prepareKey() : ErrorCode{};
}

ErrorCode DBReadNode::prepareKey() {
  std::vector<DBTableSource*> tables;
  for (DictField* field : fromFields_)
    if (!field->CollectSourceFields(tables)) return QMSetError(error::notSupported);
  // The list must hold the parent and nothing else, because ReadRecord takes the key from the
  // parent's record alone. An empty list is refused as well.
  if (tables != std::vector{&parent->table}) return QMSetError(error::notSupported);

  // Sized once, before AddPart receives the addresses; a later resize could move the buffers and
  // flags away from under the key.
  keyValues_.resize(fromFields_.size());
  for (size_t part = 0; part < fromFields_.size(); ++part) {
    const DBValueShape from = keyShapeOfField(*fromFields_[part]);
    // Without a to-field the value keeps its own shape.
    const DBValueShape to = part < toFields_.size() ? keyShapeOfField(*toFields_[part]) : from;
    KeyValue& value = keyValues_[part];
    value.bytes.resize(from.length);
    if (!key_.AddPart(value.bytes.data(), value.isNull, from, to))
      return QMSetError(error::fieldsNotLinked, 0, table.GetTableName());
  }
  // GetLookupOptions hands the length on in 16 bits, so a longer key would be cut short there.
  if (key_.Length() > UINT16_MAX) return QMSetError(error::notSupported);
  return 0;
}

ErrorCode DBReadNode::LayOut() {
  if (auto e = deliversComputed ? table.LayoutFlatRecordWithExpressions() : table.LayoutFlatRecord())
    return e;
  if (auto e = table.LayoutSecondRecord()) return e;
  // Taken anew, because the description from PrepareLink dates from before the records were laid
  // out.
  description = table.BuildDataFileInfo();
  if (IsLookedUp())
    for (const DBTableField* field : toFields_)
      description.fields[table.FindField(*field).value()].keyLength = field->GetKeyLength();
  if (table.IsStoredProcedure()) parameters = table.GetParameterList();
  return 0;
}

DBIndexedTable DBReadNode::AsIndexedTable(const DBOpenedDatabase& database) const {
  return {.fields = description.fields,
          .indexes = indexes.indexes,
          .onServer = table.IsServerSource(),
          .takesAnyRange = table.IsServerSource() && table.IsSQLCompatible(),
          .numberOf = [&database, this](DBFieldHandle handle) {
            // The function refers to the database and to this node, so both must outlive the
            // result.
            const DBTableField* field = DBPhysicalFieldOf(database, handle);
            return field ? table.FindField(*field) : std::nullopt;
          }};
}

ErrorCode DBReadNode::Open() {
  opened_ = true;
  return indexes.chosen.empty() ? table.OpenDataFile()
                                : table.OpenDataFileAndIndexChoice(description, indexes);
}

std::optional<LookupOptions> DBReadNode::GetLookupOptions() const {
  if (!IsLookedUp()) return {};
  return LookupOptions{uint16_t(key_.Length()), partialMatch_};
}

// ---- Reading

// Also: BuildKey.
ErrorCode DBReadNode::buildKey(bool& canMatch) {
  for (size_t part = 0; part < fromFields_.size(); ++part) {
    uint16_t length = 0;
    if (auto e = fromFields_[part]->CopyKeyValue(keyValues_[part].bytes, length)) return e;
    // A value of length zero counts as null.
    keyValues_[part].isNull = length == 0;
  }
  canMatch = key_.Build();
  return 0;
}

// Also: ReadNodeRecord.
ErrorCode DBReadNode::ReadRecord(bool first, bool& got) {
  if (!IsLookedUp()) {
    if (auto e = table.ReadNextRecord(got)) return e;
    if (got && counter) ++*counter;
    return 0;
  }
  bool canMatch = true;
  // The key is built for the first match only; later calls go on with the same one. If it cannot
  // match, no lookup is made and `got` keeps the value the caller gave it.
  if (first)
    if (auto e = buildKey(canMatch)) return e;
  return canMatch ? table.LookupMatchingRecurringRecord(key_.ForDriver(first), got) : ErrorCode{};
}

void DBReadNode::Clear() {
  table.ClearFlatRecord();
  table.ClearSecondRecord();
}

}  // namespace vr
