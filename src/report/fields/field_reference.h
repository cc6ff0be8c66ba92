// Whoever keeps a field keeps a reference to it, never a plain pointer. A reference counts the field, lets its
// holder hear of the field's changes, and lets go when it ends. Should the field end first, the holder hears
// HintDeleted, and after that the reference is null whatever the holder did.
//
//   class RDSortField : ... { FieldReference field_{this}; };
#pragma once
#include <cstdint>

#include "framework/base/error.h"
#include "report/fields/field_walk.h"

namespace vr {

class QMObject;
class QMTSLVStream;
class RDFormulaFieldDefinition;

enum class CountedAs : uint8_t {
  Use,      // The report uses the field: it is compiled, read and stored.
  Hold,     // The data engine holds the field: it only stays alive.
  Nothing,  // The field may go at any time.
};

class FieldReference {
 public:
  explicit FieldReference(QMObject* dependent = nullptr, CountedAs as = CountedAs::Use)
      : dependent_(dependent), as_(as) {}
  FieldReference(QMObject* dependent, RDFieldDefinition* field, CountedAs as = CountedAs::Use)
      : FieldReference(dependent, as) {
    Set(field);
  }
  // Moving serves lists within one holder: the dependent moves along.
  FieldReference(FieldReference&& other) noexcept { take(other); }
  FieldReference& operator=(FieldReference&&) noexcept;
  ~FieldReference() {
    if (field_) Set(nullptr);
  }

  // The new field is counted before the old one is released, which may delete the old one and all it rests
  // on.
  void Set(RDFieldDefinition*);
  RDFieldDefinition* get() const { return field_; }
  RDFieldDefinition* operator->() const { return field_; }
  RDFieldDefinition& operator*() const { return *field_; }
  explicit operator bool() const { return field_ != nullptr; }
  bool Is(const QMObject* source) const;  // false for null

  void EnumerateFields(FieldCollector&, FieldWalk) const;  // Does nothing without a field.
  ErrorCode Save(QMTSLVStream&) const;  // Goes through the field manager of the stream's report.
  ErrorCode Load(QMTSLVStream&);

 private:
  friend class RDFieldDefinition;
  void link(RDFieldDefinition&);
  void unlink();
  void take(FieldReference&);

  RDFieldDefinition* field_ = nullptr;
  FieldReference *previous_ = nullptr, *next_ = nullptr;  // They chain all references to the field.
  QMObject* dependent_ = nullptr;
  CountedAs as_ = CountedAs::Use;
};

// A reference to a field of one class.
template <class T>
class FieldReferenceTo : public FieldReference {
 public:
  explicit FieldReferenceTo(QMObject* dependent = nullptr, CountedAs as = CountedAs::Use)
      : FieldReference(dependent, as) {}
  FieldReferenceTo(QMObject* dependent, T* field, CountedAs as = CountedAs::Use)
      : FieldReference(dependent, field, as) {}
  void Set(T* field) { FieldReference::Set(field); }
  T* get() const { return static_cast<T*>(FieldReference::get()); }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  ErrorCode Load(QMTSLVStream& stream) {  // a field of another class is as bad as one that is missing
    FieldReference read(nullptr, CountedAs::Nothing);
    if (auto e = read.Load(stream)) return e;
    T* field = dynamic_cast<T*>(read.get());
    if (read && !field) return QMSetError(error::unsupportedVersion);
    Set(field);
    return 0;
  }
};
using FormulaReference = FieldReferenceTo<RDFormulaFieldDefinition>;

}  // namespace vr
