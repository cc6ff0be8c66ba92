/*
 * Gives fields lasting handles, so that a caller can keep a number while the field behind it is
 * renamed or exchanged. `nodes_` leads from a handle to its field, and `byName_` from table and
 * name back to the handle, with a null table for query objects. A change of a node's table or name
 * must reach both maps. raise and lower keep its counts, and lower removes a node once both are
 * zero.
 */
#include "database/access/read/field_chain.h"

#include "database/documents/field_ref.h"

namespace vr {

DBFieldHandle DBFieldChain::Add(DBTableColumn field) {
  // Adding a known field gives its old handle. The condition relies on kNoFieldHandle being zero.
  if (const DBFieldHandle known = Find(field)) return known;
  const DBFieldHandle handle = ++lastHandle_;
  nodes_[handle] = {field, field.record().name};
  byName_[{field.table, field.record().name}] = handle;
  return handle;
}

DBFieldHandle DBFieldChain::Find(DBTableColumn field) const {
  const auto found = byName_.find({field.table, field.record().name});
  return found == byName_.end() ? kNoFieldHandle : found->second;
}

std::optional<DBTableColumn> DBFieldChain::Resolve(DBFieldHandle handle) const {
  const auto found = nodes_.find(handle);
  // A query object is no table column, so it resolves to nothing here; ObjectOf finds it.
  if (found == nodes_.end() || found->second.object) return {};
  const Node& node = found->second;
  // The table is kept by address, so RemoveTable must be called before the record goes away.
  DBTableRecord& table = *node.lastSeen.table;
  // The position may have shifted. If City was seen at 3 and a field is inserted before it, the
  // name at 3 differs and the search finds 4.
  if (node.lastSeen.number < table.fields.size() && node.lastSeen.record().name == node.name)
    return node.lastSeen;
  const std::optional<uint16_t> number = DBFindField(table, node.name);
  if (!number) return {};
  return DBTableColumn{&table, *number};
}

ErrorCode DBFieldChain::Rebind(DBFieldHandle handle, DBTableColumn field) {
  const auto found = nodes_.find(handle);
  if (found == nodes_.end()) return QMSetError(error::notSupported);
  Node& node = found->second;
  // Must come before the node changes, because the old entry is found by the old table and name.
  // The handle and its counts stay.
  forgetName(handle, node);
  node.object.reset();
  node.lastSeen = field;
  node.name = field.record().name;
  byName_[{field.table, node.name}] = handle;
  return 0;
}

DBFieldHandle DBFieldChain::Add(const DBInfoFieldRef& field) {
  // The handle is entered before `lastHandle_` is raised, so the raise below must happen exactly
  // when the name is new.
  const auto [named, isNew] = byName_.try_emplace({nullptr, field.fullName}, lastHandle_ + 1);
  if (isNew)
    nodes_[++lastHandle_] = {.name = field.fullName, .object = std::make_shared<DBQueryObjectRef>(field)};
  return named->second;
}

DBFieldHandle DBFieldChain::Add(DictField& field) {
  const DBFieldHandle handle = Add(DBMakeInfoFieldRef(field));
  // Runs for an object that was already known as well as for a new one.
  nodes_.at(handle).object->Recover(field);
  return handle;
}

const DBQueryObjectRef* DBFieldChain::ObjectOf(DBFieldHandle handle) const {
  const auto found = nodes_.find(handle);
  return found == nodes_.end() ? nullptr : found->second.object.get();
}

ErrorCode DBFieldChain::Rebind(DBFieldHandle handle, DictField& field) {
  // Refuses unknown handles and those of table columns, since neither has an object.
  if (!ObjectOf(handle)) return QMSetError(error::notSupported);
  Node& node = nodes_.at(handle);
  forgetName(handle, node);
  node.object->Bind(field);
  node.name = node.object->Describe().fullName;
  byName_[{nullptr, node.name}] = handle;
  return 0;
}

void DBFieldChain::Remove(DBFieldHandle handle) {
  const auto found = nodes_.find(handle);
  if (found == nodes_.end()) return;
  // Needs the node's table and name, so it comes before the erasing.
  forgetName(handle, found->second);
  nodes_.erase(found);
}

// Ignores the counts: handles of this table become unknown even while they are in use.
void DBFieldChain::RemoveTable(const DBTableRecord& table) {
  std::erase_if(nodes_, [&](const auto& entry) { return entry.second.lastSeen.table == &table; });
  std::erase_if(byName_, [&](const auto& entry) { return entry.first.first == &table; });
}

DBFieldChain::Counts DBFieldChain::CountsOf(DBFieldHandle handle) const {
  const auto found = nodes_.find(handle);
  return found == nodes_.end() ? Counts() : Counts{found->second.uses, found->second.holds};
}

std::vector<DBFieldHandle> DBFieldChain::Handles() const {
  std::vector<DBFieldHandle> handles;
  for (const auto& [handle, node] : nodes_) handles.push_back(handle);
  return handles;
}

std::vector<DBTableColumn> DBFieldChain::UsedFields() const {
  std::vector<DBTableColumn> fields;
  for (const auto& [handle, node] : nodes_) {
    // A field that is merely held is not used. Two handles bound to one field list it twice.
    if (node.uses == 0) continue;
    if (const auto field = Resolve(handle)) fields.push_back(*field);
  }
  return fields;
}

std::vector<DBQueryObjectRef*> DBFieldChain::UsedObjects() const {
  std::vector<DBQueryObjectRef*> objects;
  for (const auto& [handle, node] : nodes_)
    if (node.object && node.uses > 0) objects.push_back(node.object.get());
  return objects;
}

ErrorCode DBFieldChain::raise(DBFieldHandle handle, uint32_t Node::*count) {
  const auto found = nodes_.find(handle);
  if (found == nodes_.end()) return QMSetError(error::notSupported);
  Node& node = found->second;
  ++(node.*count);
  // The object hears of uses alone, even when it was the holds that changed.
  if (node.object) node.object->SetUseCount(node.uses);
  return 0;
}

ErrorCode DBFieldChain::lower(DBFieldHandle handle, uint32_t Node::*count) {
  const auto found = nodes_.find(handle);
  // A count of zero is refused, because the unsigned number would wrap around to a huge one.
  if (found == nodes_.end() || found->second.*count == 0) return QMSetError(error::notSupported);
  Node& node = found->second;
  --(node.*count);
  if (node.object) node.object->SetUseCount(node.uses);
  // Comes last, because `node` is gone afterwards. With one use and one hold, lowering the use
  // keeps the node and lowering the hold then removes it.
  if (node.uses == 0 && node.holds == 0) Remove(handle);
  return 0;
}

// Fields may take each other's names, so while they are bound anew a name may lead to another node. After
// Rebind two nodes may also stand for one field; its name leads to the later of them.
void DBFieldChain::forgetName(DBFieldHandle handle, const Node& node) {
  // Suppose handles 1 and 2 swap the names A and B. Once 1 is bound to B, that name leads to 1, so
  // rebinding 2 must leave the entry alone.
  const auto named = byName_.find({node.lastSeen.table, node.name});
  if (named != byName_.end() && named->second == handle) byName_.erase(named);
}

}  // namespace vr
