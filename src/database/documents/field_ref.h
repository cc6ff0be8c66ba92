// A report's reference to a field of a dictionary or a query. It remembers what the field was like, so that
// it still describes one that has gone, or whose dictionary could not be opened.
#pragma once
#include "database/access/opened_database.h"
#include "framework/base/object.h"

namespace vr {

class DictField;

// The field as a report stores it.
DBInfoFieldRef DBMakeInfoFieldRef(const DictField&);

class DBQueryObjectRef final : public QMObject {
 public:
  explicit DBQueryObjectRef(DBInfoFieldRef remembered) : remembered_(std::move(remembered)) {}
  ~DBQueryObjectRef() override { unbind(); }
  DBQueryObjectRef(const DBQueryObjectRef&) = delete;

  DictField* GetTarget() const { return target_; }  // Null while it has no field.
  DBInfoFieldRef Describe() const;

  // Lets the reference stand for this field, which takes over its uses.
  void Bind(DictField&);
  // The same, but only when it has no field and this one has the type and the length that it remembers.
  void Recover(DictField&);
  // Sets how often the report uses the reference. Its field counts these uses too.
  void SetUseCount(uint32_t);

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 private:
  void unbind();

  DictField* target_ = nullptr;
  DBInfoFieldRef remembered_;
  uint32_t uses_ = 0;
};

}  // namespace vr
