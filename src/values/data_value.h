// One field's value on its way from the data engine to its users. Values are made with makeRef. Those that
// know their field are in report/fields/field_data_value.h.
//
// The typed form of a value, in records and in archives:
//
//   length   2 bytes   0: null, and nothing follows (so also for memos and blobs); a text's bytes with its 0
//   value              a number of its width | a text | date and time, 4 bytes each
#pragma once
#include "framework/base/error.h"
#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "values/value_bytes.h"
#include "values/value_order.h"

namespace vr {

class FieldSink;
class RDFieldDefinition;

class DSDataValueBase : public QMObject {
 public:
  bool IsSortable() const override { return true; }
  virtual bool IsLess(const DSDataValueBase* other) const { return false; }
  // Nobody overrides or calls it.
  virtual uint32_t GetKindCode() const { return 0; }
  virtual ErrorCode GetValuePtr(const void*& bytes) const = 0;  // null for a null value
  // The base counts nothing: DSDataValue does.
  virtual void AddRef() const {}
  virtual uint32_t Release() const { return 0; }
  virtual uint32_t GetRefCount() const { return 0; }
  ErrorCode SerializeEx(QMArchive&) override;
};

class DSDataValue : public DSDataValueBase {
 public:
  DSDataValue() = default;
  DSDataValue(const DSDataValue&) = delete;
  ErrorCode GetValuePtr(const void*& bytes) const override;
  void AddRef() const final { ++references_; }
  uint32_t Release() const final;  // the last one deletes the value
  uint32_t GetRefCount() const final { return references_; }

  virtual void Unload() {}  // gives up bytes that can be loaded again
  virtual RDFieldDefinition* GetField() const { return nullptr; }
  virtual int CompareValue(const DSDataValue& other) const { return 0; }
  virtual bool IsEqualValue(const DSDataValue& other) const { return false; }
  virtual bool IsLessValue(const DSDataValue& other) const { return false; }
  virtual bool IsGreaterValue(const DSDataValue& other) const { return false; }
  ErrorCode SerializeEx(QMArchive&) override;

  static int Compare(const void* a, const void* b, FieldType type, uint16_t condition, bool descending,
                     StringCompare text) {
    return ValueOrder{type, condition, descending, text}(a, b);
  }
  // Answers 100 times the number; 0 for what is no number.
  static double ToDouble(FieldType, const void* bytes);

  static ErrorCode WriteTyped(FieldType, const void* bytesOrNull, QMTSLVStream&);
  static ErrorCode ReadTyped(FieldType, ValueBytes&, QMTSLVStream&);
  static ErrorCode WriteTypedArchive(FieldType, const void* bytesOrNull, QMArchive&);
  static ErrorCode ReadTypedArchive(FieldType, ValueBytes&, QMArchive&);
  static ErrorCode TransferTyped(FieldSink&, FieldType, ValueBytes&);  // Writes or reads, as the sink does.

 private:
  mutable uint32_t references_ = 1;
};

}  // namespace vr
