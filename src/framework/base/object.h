// The bases of the engine's objects.
#pragma once
#include "framework/base/array.h"
#include "platform/object/object.h"

namespace vr {

class QMArchive;
class QMTSLVStream;

// What a changed object tells its dependents. More belong to the objects that send them.
enum DependencyHint : int32_t {
  HintDeleted = 2,             // it is about to go
  HintValueTypeChanged = 4,    // value: the old type
  HintValueLengthChanged = 5,  // value: the old length
  HintTextChanged = 10,        // value: the old text, a const std::string*
};

class QMObject : public CObject {
 public:
  void Serialize(CArchive&) override;  // a QMArchive; throws what SerializeEx answers
  virtual void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {}
  virtual bool IsSortable() const { return false; }  // nobody asks for it
  virtual bool IsEqual(const QMObject* other) const { return other == this; }
  virtual ErrorCode SerializeEx(QMArchive&) { return 0; }
  virtual ErrorCode SaveTSLV(QMTSLVStream&) { return 0; }
};

// For lists that stay in order: a new object goes behind all that it does not sort before.
class QMSortableObject : public QMObject {
 public:
  bool IsSortable() const override { return true; }
  virtual bool IsLessThan(const QMSortableObject* other) const = 0;  // Nothing here calls it.
  virtual bool IsSortFlagSet() const { return false; }               // nobody asks for it
};

// Tells other objects when it changes. Whoever depends on it lets go before either of them dies.
class QMObjectWithDependencies : public QMObject {
 public:
  QMObjectWithDependencies() = default;
  QMObjectWithDependencies(const QMObjectWithDependencies&) {}  // a copy has no dependents yet
  QMObjectWithDependencies& operator=(const QMObjectWithDependencies&) { return *this; }
  ~QMObjectWithDependencies() override;

  void AddDependent(QMObject*);  // one that was added twice is told twice
  void RemoveDependent(QMObject*);
  // The dependent that was added last is told first. Dependents may come and go meanwhile, and delete this
  // object.
  void NotifyDependents(int32_t hint, intptr_t value = 0);

 private:
  struct Dependents;
  std::shared_ptr<Dependents> dependents_;  // most objects have none
};

class QMObjectWithID : public QMObjectWithDependencies {
 public:
  explicit QMObjectWithID(uint32_t id) : id_(id) {}
  virtual uint32_t GetID() const { return id_; }
  virtual void SetID(uint32_t id) { id_ = id; }

 private:
  uint32_t id_;
};

// An object that stands for another one in a list.
class QMAssociationItem : public QMObjectWithDependencies {
 public:
  virtual bool RefersTo(const void* objectOrKey) const = 0;  // Also called Matches.
};

}  // namespace vr
