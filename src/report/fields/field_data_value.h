// Values that know their field. The bytes are borrowed from a record, are owned, or wait in a spill store
// until somebody asks for them.
#pragma once
#include "framework/base/pool.h"
#include "values/data_value.h"

namespace vr {

// A value that borrows its bytes: it is good only while they stay where they are.
class DSFieldDataValue : public DSDataValue, public Pooled<DSFieldDataValue, 8192> {
 public:
  explicit DSFieldDataValue(RDFieldDefinition* field = nullptr, const void* bytes = nullptr)
      : field_(field), bytes_(bytes) {}
  static ValueBytes CopyBytes(const void* bytes, const RDFieldDefinition&);

  bool IsEqual(const QMObject* other) const override;        // True for any value of the same field.
  bool IsLess(const DSDataValueBase* other) const override;  // lists of values are ordered by field
  ErrorCode GetValuePtr(const void*& bytes) const override;
  RDFieldDefinition* GetField() const final { return field_; }
  // Bytes that cannot be had are reported to the report definition, and compare as equal.
  int CompareValue(const DSDataValue& other) const final;
  bool IsEqualValue(const DSDataValue& other) const override { return CompareValue(other) == 0; }
  bool IsLessValue(const DSDataValue& other) const final { return CompareValue(other) < 0; }
  bool IsGreaterValue(const DSDataValue& other) const final { return CompareValue(other) > 0; }
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  RDFieldDefinition* field_;
  const void* bytes_;
};

class DSCachedDataValue : public DSFieldDataValue, public Pooled<DSCachedDataValue, 8192> {
 public:
  using Pooled<DSCachedDataValue, 8192>::operator new;
  using Pooled<DSCachedDataValue, 8192>::operator delete;

  explicit DSCachedDataValue(RDFieldDefinition* = nullptr, const void* bytes = nullptr);  // Copies the bytes.
  DSCachedDataValue(RDFieldDefinition* field, ValueBytes bytes)  // The field may be null.
      : DSFieldDataValue(field), own_(std::move(bytes)) {}
  void SetValue(const void* bytes);  // Does nothing without a field.
  ValueBytes DetachBytes() { return std::exchange(own_, {}); }
  ErrorCode GetValuePtr(const void*& bytes) const override;
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  ValueBytes own_;
};

// Where long texts and blobs of saved records lie. Several threads may read at once.
class DSSpillStore {
 public:
  virtual ErrorCode ReadSpilled(uint32_t position, void* to, uint32_t length) = 0;

 protected:
  ~DSSpillStore() = default;
};

class DSSpilledDataValue : public DSFieldDataValue, public Pooled<DSSpilledDataValue, 8192> {
 public:
  using Pooled<DSSpilledDataValue, 8192>::operator new;
  using Pooled<DSSpilledDataValue, 8192>::operator delete;

  DSSpilledDataValue() = default;
  DSSpilledDataValue(RDFieldDefinition* field, DSSpillStore* store, uint32_t length, uint32_t position)
      : DSFieldDataValue(field), store_(store), length_(length), position_(position) {}
  uint32_t GetLength() const { return length_; }
  // The bytes must be what the store would give.
  void SetLoaded(ValueBytes bytes) { loaded_ = std::move(bytes); }
  ErrorCode GetValuePtr(const void*& bytes) const override;  // Loads the bytes; a 0 follows the last.
  void Unload() override { loaded_ = {}; }
  // Only strings and persistent memos can be equal.
  bool IsEqualValue(const DSDataValue& other) const override;
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  DSSpillStore* store_ = nullptr;
  uint32_t length_ = 0, position_ = 0;
  mutable ValueBytes loaded_;
};

}  // namespace vr
