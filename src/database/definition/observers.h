// What lists and dialogs hold of a table or a field, while the definition may change under them. An observer
// forgets its object when that goes; without one, every answer is empty.
#pragma once
#include <memory>
#include <vector>

#include "database/definition/table_item.h"

namespace vr {

// Also: DBObjectRef, DBTableRefBase.
template <class Object>
class DBObserver : public QMObject {
 public:
  explicit DBObserver(Object* object) : object_(object) {
    if (object_) object_->AddDependent(this);
  }
  ~DBObserver() override { forget(); }
  DBObserver(const DBObserver&) = delete;

  Object* GetTarget() const { return object_; }
  uint32_t GetNumber() const { return object_ ? object_->GetID() : 0; }

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) override {
    if (hint == HintDeleted && source == object_) forget();
  }

 private:
  void forget() {
    if (object_) std::exchange(object_, nullptr)->RemoveDependent(this);
  }

  Object* object_;
};

class DBFieldRef : public DBObserver<DBFieldItemBase> {
 public:
  using DBObserver::DBObserver;

  // "table.field"
  std::string GetQualifiedName() const;
  // The table's name, which stands before the field's own; empty when the field has no table.
  std::string GetTableName() const;
  std::string GetName() const;         // Also: GetSecondText.
  std::string GetDescription() const;  // Also: GetFourthText.
  FieldType GetValueType() const;
  uint16_t GetLength() const;
};
using DBFieldRefs = std::vector<std::unique_ptr<DBFieldRef>>;

class DBTableRef : public DBObserver<DBTableItemBase> {
 public:
  using DBObserver::DBObserver;

  std::string GetTableText() const;  // the table's name
  std::string GetDescription() const;
  // The field at a place in the list that the user sees; null when there is none.
  DBFieldItemBase* GetField(size_t place) const;
  bool HasFields() const;
  // Has the table make its fields known, as one of a dictionary does only when it is asked.
  void Refresh();
  // An observer for each field of that list. Also: DBTableGetFieldRefs.
  DBFieldRefs GetFieldRefs() const;
};
using DBTableRefs = std::vector<std::unique_ptr<DBTableRef>>;

}  // namespace vr
