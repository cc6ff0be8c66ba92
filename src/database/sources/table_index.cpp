// A stored index is four records:
//
//   0x5016   id, sixteen ids of key fields (32 bits each); unique, default file, default tag, ascending,
//            case-sensitive, number of key fields, length of the expression's keys, type (16 bits each)
//   0x501B   file name
//   0x501A   tag name
//   0x5019   expression
//
// A dictionary has the same in a row of its indexes' file (DictFile::Indexes), in another order.
#include "database/sources/table_index.h"

#include "database/sources/host_description.h"
#include "database/sources/record_run.h"
#include "database/sources/table_source.h"

namespace vr {
namespace {

struct StoredKeys {
  std::array<uint32_t, DBTableIndex::kMostStoredKeyFields> ids{};
  uint16_t count = 0;
};

ErrorCode transferIndex(RecordRun run, uint32_t& id, StoredKeys& keys, PhysIndexInfo& info) {
  run.Numbers(0x5016, id, keys.ids, info.unique, info.defaultFile, info.defaultTag, info.ascending,
              info.caseSensitive, keys.count, info.expressionLength, info.indexType);
  if (keys.count > keys.ids.size()) run.Refuse();
  run.Text(0x501B, info.fileName);
  run.Text(0x501A, info.tagName);
  run.Text(0x5019, info.expression);
  return run.Result();
}

// What is left of a unique key may have several matches.
void addKeyField(PhysIndexInfo& info, DBTableField* field) {
  if (field)
    info.keyFields.push_back(field);
  else
    info.unique = false;
}

// An owning description and the index's own have these members in common.
template <class To, class From>
To withoutKeyFields(const From& from) {
  return {.unique = from.unique,
          .expression = from.expression,
          .expressionLength = from.expressionLength,
          .indexType = from.indexType,
          .defaultFile = from.defaultFile,
          .defaultTag = from.defaultTag,
          .fileName = from.fileName,
          .tagName = from.tagName,
          .ascending = from.ascending,
          .caseSensitive = from.caseSensitive};
}

}  // namespace

DBTableIndex::DBTableIndex(DBTableSource& owner, const IndexDescription& description, uint32_t id)
    : QMObjectWithID(owner.IdOrNew(id)), owner_(&owner), info_(withoutKeyFields<PhysIndexInfo>(description)) {
  for (uint16_t position : description.keyFields) info_.keyFields.push_back(&owner.GetField(position));
}

IndexDescription DBTableIndex::Describe() const {
  auto description = withoutKeyFields<IndexDescription>(info_);
  for (const DBTableField* field : info_.keyFields)
    if (auto position = owner_->FindField(*field)) description.keyFields.push_back(*position);
  return description;
}

std::string DBTableIndex::GetDescription() const {
  if (!info_.expression.empty()) return info_.expression;
  std::string names;
  for (size_t i = 0; i < info_.keyFields.size(); ++i)
    names += (i > 0 ? ", " : "") + info_.keyFields[i]->GetName();
  return names;
}

uint32_t DBTableIndex::GetKeyLength() const {
  if (!info_.expression.empty()) return info_.expressionLength;
  uint32_t length = 0;
  for (const DBTableField* field : info_.keyFields) length += field->GetPhysFieldInfo().keyLength;
  return length;
}

DBTableField* DBTableIndex::GetKeyField(size_t position) const {
  return position < info_.keyFields.size() ? info_.keyFields[position] : nullptr;
}

ErrorCode DBTableIndex::WriteTagged(QMTLVFile& file) const {
  StoredKeys keys;
  uint32_t id = GetID();
  PhysIndexInfo info = info_;
  for (const DBTableField* field : info_.keyFields)
    if (keys.count < keys.ids.size())
      keys.ids[keys.count++] = field->GetID();
    else
      info.unique = false;  // The fields that fit may have the same values in several records.
  return transferIndex({file, RecordRun::Write}, id, keys, info);
}

ErrorCode DBTableIndex::ReadTagged(QMTLVFile& file) {
  uint32_t id = GetID();
  StoredKeys keys;
  if (auto e = transferIndex({file, RecordRun::Read}, id, keys, info_)) return e;
  SetID(id);
  info_.keyFields.clear();
  for (uint32_t key : std::span(keys.ids).first(keys.count)) addKeyField(info_, owner_->FindFieldById(key));
  return 0;
}

// Each value lies at a fixed offset of the row, a text with the room that it has there.
ErrorCode DBTableIndex::LoadFromDictionaryRows(std::string_view bytes, DictTableFile& keys) {
  CatalogRow row(bytes);
  SetID(row.Long(0));
  info_ = {.unique = row.Word(516) != 0,
           .expression = row.Text(518, 256),
           .expressionLength = row.Word(774),
           .indexType = row.Word(778),
           .defaultFile = row.Word(780) != 0,
           .defaultTag = row.Word(782) != 0,
           .fileName = row.Text(784, 128),
           .tagName = row.Text(912, 64),
           .ascending = row.Word(978) != 0,
           .caseSensitive = row.Word(976) != 0};
  const uint16_t keyCount = row.Word(776);
  if (auto e = row.Result()) return e;
  std::vector<uint32_t> fieldIds;
  if (auto e = readMemberIds(keys, GetID(), keyCount, fieldIds)) return e;
  for (uint32_t id : fieldIds) addKeyField(info_, owner_->FindFieldById(id));
  return 0;
}

ErrorCode DBTableIndex::ImportFromObject(const DictHostObject& object) {
  HostProperties host(object);
  info_ = {.unique = host.Word("unique") != 0,
           .expression = host.Text("expression"),
           .expressionLength = host.Word("expressionLength"),
           .indexType = host.Word("indexType"),
           .defaultFile = host.Word("defaultFile") != 0,
           .defaultTag = host.Word("defaultTag") != 0,
           .fileName = host.Text("fileName"),
           .tagName = host.Text("tagName"),
           .ascending = host.Word("ascending") != 0,
           .caseSensitive = host.Word("caseSensitive") != 0};
  if (host.Word("keyCount") > 0)
    for (const std::string& name : host.RequiredTexts("field"))
      addKeyField(info_, owner_->FindFieldByName(name));
  return host.Result();
}

}  // namespace vr
