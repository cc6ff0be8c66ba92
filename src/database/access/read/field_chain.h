// The fields of its tables that a report has asked for. Each has a node with a serial number, the field's
// handle, and counts how it is used. A node knows its field by name, so it stays right when the table's
// description is replaced. A field of a dictionary or a query has a node too.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "database/access/table_info.h"
#include "database/access/table_record.h"

namespace vr {

class DBQueryObjectRef;
class DictField;
struct DBInfoFieldRef;

struct DBTableColumn {
  DBTableRecord* table = nullptr;
  uint16_t number = 0;  // This is its position among the table's fields.

  const DBFieldRecord& record() const { return table->fields[number]; }
  bool operator==(const DBTableColumn&) const = default;
};

class DBFieldChain {
 public:
  // The handle of the field's node; a new one is appended without a use. Also: DBDefAddObjectRef,
  // DBDefFindOrMakeIdRef.
  DBFieldHandle Add(DBTableColumn);
  // Answers kNoFieldHandle when the field has no node. Also: DBObjectChainFindField, DBObjectChainContains.
  DBFieldHandle Find(DBTableColumn) const;
  // Answers nothing for a handle without a node, and when the table has lost the field. Also:
  // DBDefGetFieldRecord.
  std::optional<DBTableColumn> Resolve(DBFieldHandle) const;
  // Lets the handle stand for another field, with its counts.
  ErrorCode Rebind(DBFieldHandle, DBTableColumn);

  // Whether the handle stands for a field of either kind.
  bool Has(DBFieldHandle handle) const { return ObjectOf(handle) || Resolve(handle); }

  // The same for the fields of a document, and for those that are only remembered. Also:
  // DBDefFindOrMakeObjectRef.
  DBFieldHandle Add(DictField&);
  DBFieldHandle Add(const DBInfoFieldRef&);
  const DBQueryObjectRef* ObjectOf(DBFieldHandle) const;  // Null for any other handle.
  ErrorCode Rebind(DBFieldHandle, DictField&);

  // Removes nodes however they are counted. Also: DBDefRemoveObjectRef, DBDefDropRef.
  void Remove(DBFieldHandle);
  void RemoveTable(const DBTableRecord&);

  // A field with a use is read; a hold only keeps its handle good. The node goes with the last of both. A
  // handle without a node, or a count that is 0 already, answers error::notSupported. Also: DBDefAddFieldUse,
  // DBDefReleaseFieldUse.
  ErrorCode AddUse(DBFieldHandle handle) { return raise(handle, &Node::uses); }
  ErrorCode ReleaseUse(DBFieldHandle handle) { return lower(handle, &Node::uses); }
  ErrorCode AddHold(DBFieldHandle handle) { return raise(handle, &Node::holds); }
  ErrorCode ReleaseHold(DBFieldHandle handle) { return lower(handle, &Node::holds); }

  struct Counts {
    uint32_t uses = 0, holds = 0;
  };
  // Both counts are 0 for a handle without a node.
  Counts CountsOf(DBFieldHandle) const;

  // The lists below are in the order in which the nodes were made.
  std::vector<DBFieldHandle> Handles() const;
  std::vector<DBTableColumn> UsedFields() const;
  std::vector<DBQueryObjectRef*> UsedObjects() const;

 private:
  using Name = std::pair<const DBTableRecord*, std::string>;
  struct Node {
    DBTableColumn lastSeen;  // The position is checked against the name before it is believed.
    std::string name;
    uint32_t uses = 0, holds = 0;
    // A document's field has this in place of a table, and its qualified name.
    std::shared_ptr<DBQueryObjectRef> object;
  };
  ErrorCode raise(DBFieldHandle, uint32_t Node::*count);
  ErrorCode lower(DBFieldHandle, uint32_t Node::*count);
  void forgetName(DBFieldHandle, const Node&);

  std::map<DBFieldHandle, Node> nodes_;
  std::map<Name, DBFieldHandle> byName_;
  DBFieldHandle lastHandle_ = kNoFieldHandle;
};

}  // namespace vr
