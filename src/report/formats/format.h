// A format is a set of values, and for each attribute perhaps a conditional formula that replaces the value
// record by record. One table says all that differs between the classes of formats:
//
//   struct RDBooleanFieldFormatInstance { VRBooleanOutputType outputType; };
//   enum class BooleanAttribute : uint8_t { OutputType };
//   template <> const FormatTable<RDBooleanFieldFormatInstance>& formatTable();
//   using RDBooleanFieldFormat = RDFormat<RDBooleanFieldFormatInstance, BooleanAttribute>;
//
// The stored forms:
//
//   record    definition { values { ... } a reference for each formula }
//   archive   1280, a version, the values, a version, the formulas         older reports; only read
//   slot      the values, then each formula: present, its description      undo and the clipboard
//   page      a record of the values that a formatted page was made with
#pragma once
#include <span>
#include <variant>

#include "framework/objects/record_form.h"
#include "report/fields/field_reference.h"
#include "report/fields/formula_context.h"
#include "report/fields/formula_names.h"
#include "values/format_values.h"

namespace vr {

class RDReportDefinition;
class RDReportObject;

inline constexpr uint16_t kRecordVersion = 0x700, kArchiveVersion = 0x500, kPageRecordVersion = 0x550;

// What a formula must answer. A whole number that is none, or lies outside, gives error::badFormulaResult.
struct ResultRange {
  enum Kind : uint8_t { Flag, Whole, Number, Text } kind;
  int64_t lowest = 0, highest = 0;
};
inline constexpr ResultRange kFlagResult{ResultRange::Flag}, kNumberResult{ResultRange::Number},
    kTextResult{ResultRange::Text}, kWordResult{ResultRange::Whole, 0, UINT16_MAX},
    kLongResult{ResultRange::Whole, INT32_MIN, INT32_MAX}, kDWordResult{ResultRange::Whole, 0, UINT32_MAX};
constexpr ResultRange wholeResult(int64_t lowest, int64_t highest) {
  return {ResultRange::Whole, lowest, highest};
}

// A value as formulas see it. Numbers are not scaled, flags are 0 and 1.
using AttributeValue = std::variant<double, std::string>;

template <class V>
struct Attribute {
  FormulaName name;
  ResultRange result;
  AttributeValue (*get)(const V&);     // Gives what the formula sees as DefaultAttribute.
  void (*set)(V&, AttributeValue&&);   // Takes the formula's result.
  const char* archivedName = nullptr;  // Set where the archive form has another name.
};

// An attribute that formulas see as it is stored.
template <auto Member>
struct PlainAttribute {
  FormulaName name;
  ResultRange result;
  const char* archivedName;
  template <class V>
  constexpr operator Attribute<V>() const {
    using T = std::remove_cvref_t<decltype(std::declval<V>().*Member)>;
    return {name, result,
            [](const V& v) -> AttributeValue {
              if constexpr (std::is_same_v<T, std::string>)
                return v.*Member;
              else
                return double(int64_t(v.*Member));
            },
            [](V& v, AttributeValue&& value) {
              if constexpr (std::is_same_v<T, std::string>)
                v.*Member = std::get<std::string>(std::move(value));
              else
                v.*Member = T(int64_t(std::clamp<double>(std::get<double>(value), INT32_MIN, UINT32_MAX)));
            },
            archivedName};
  }
};
template <auto Member>
constexpr PlainAttribute<Member> attribute(FormulaName name, ResultRange result,
                                           const char* archivedName = nullptr) {
  return {name, result, archivedName};
}

// A flag that is stored as the opposite of what formulas see: "shown" and Suppress.
template <auto Member>
struct InvertedAttribute {
  FormulaName name;
  template <class V>
  constexpr operator Attribute<V>() const {
    return {name, kFlagResult, [](const V& v) -> AttributeValue { return v.*Member ? 0.0 : 1.0; },
            [](V& v, AttributeValue&& value) {
              v.*Member = std::get<double>(value) == 0;
            }};
  }
};
template <auto Member>
constexpr InvertedAttribute<Member> invertedAttribute(FormulaName name) {
  return {name};
}

// The formulas of one stored form, by attribute.
struct FormulaOrder {
  static constexpr uint8_t kDropped = 0xFF;  // a place that is written empty, and emptied when it is read
  static constexpr size_t kMost = 16;

  constexpr FormulaOrder() = default;
  // Of the last `later` ones, a record has those for which bytes are left, an archive all from version 1281
  // on.
  template <class A>
  constexpr FormulaOrder(std::initializer_list<A> order, uint8_t later = 0) : later(later) {
    for (A one : order) attributes[count++] = uint8_t(one);
  }
  std::array<uint8_t, kMost> attributes{};
  uint8_t count = 0, later = 0;
};

template <class V>
struct FormatTable {
  std::span<const Attribute<V>> attributes;  // in the order of their enumeration, which is that of evaluation

  RecordForm<V> values;
  uint16_t definitionTag;
  uint8_t definitionLengthSize;
  FormulaOrder stored;

  RecordForm<V> archive;  // without a tag
  FormulaOrder archived;
  bool archiveHasBase = true;  // Whether the archive form begins with the version 1280 of the base class.
  bool archiveDescribesFormulas = false;  // as the slot form does; else they are objects

  std::span<const Step<V>> slot;
  FormulaOrder copied;  // If empty, the order is that of `stored`.

  RecordForm<V> page;
  void (*settle)(V&) = nullptr;    // Called after reading.
  void (*resolved)(V&) = nullptr;  // Called after the formulas have been applied.
};
template <class V>
const FormatTable<V>& formatTable();

template <class V>
ErrorCode WritePageContent(QMTSLVStream& stream, const V& values) {
  FieldSink sink(stream, true);
  return Transfer(sink, const_cast<V&>(values), formatTable<V>().page);
}

// The formulas of a format. It "has" one whose text is not empty; a stale one is compiled when it is needed.
class RDFormatOptionsBase : public QMObject {
 public:
  // Highlighting formulas count too.
  bool HasFormulas() const { return !formulas_.empty() && anyFormulaHasText(); }
  bool HoldsFormulas() const { return !formulas_.empty(); }  // also without a text
  void GetUsedFields(FieldCollector&, FieldWalk) const;      // Also called VisitUsedFields.
  // Compiles each formula again, except those of highlighting. Answers the error of the last that failed.
  ErrorCode SetCurrentFieldValueSource(RDFieldDefinition*);
  ErrorCode SetOwnerObject(RDReportObject*);
  void RemoveFormulas();
  void ClearHighlightFormulas();

 protected:
  // Highlighting is a second pass over the results of the first. Its formulas are neither copied nor stored.
  enum class Pass : uint8_t { Conditional, Highlight };
  struct AttributeFormula {
    Pass pass;
    uint8_t attribute;
    FormulaReference formula;
  };
  using NameOfAttribute = std::string (*)(uint8_t attribute, bool archived);

  RDFormatOptionsBase() = default;
  RDFormatOptionsBase(const RDFormatOptionsBase& other) { copyFormulas(other); }
  RDFormatOptionsBase& operator=(const RDFormatOptionsBase&);  // its own highlighting stays
  RDFormatOptionsBase(RDFormatOptionsBase&&) = default;
  RDFormatOptionsBase& operator=(RDFormatOptionsBase&&) = default;

  RDFormulaFieldDefinition* formula(uint8_t attribute, Pass) const;
  void setFormula(uint8_t attribute, Pass, RDFormulaFieldDefinition*);
  // Takes a duplicate of the other's formula, or none.
  void copyFormula(uint8_t attribute, const RDFormatOptionsBase& from);
  static bool hasText(const RDFormulaFieldDefinition*);
  static bool hasText(const AttributeFormula&);
  // `value` comes as the default and leaves as the result; a null result leaves it.
  static ErrorCode evaluate(const AttributeFormula&, const FormulaContext&, ResultRange,
                            AttributeValue& value);
  // A conditional formula's default is the stored value, that of highlighting the result so far.
  template <class V>
  static ErrorCode applyFormula(const AttributeFormula& one, const Attribute<V>& row,
                                const FormulaContext& context, const V& stored, V& resolved) {
    if (!hasText(one)) return 0;
    AttributeValue value = row.get(one.pass == Pass::Highlight ? resolved : stored);
    if (auto e = evaluate(one, context, row.result, value)) return e;
    row.set(resolved, std::move(value));
    return 0;
  }

  ErrorCode saveFormulas(QMTSLVStream&, const FormulaOrder&) const;
  ErrorCode loadFormulas(QMTSLVStream&, const FormulaOrder&, NameOfAttribute);
  // Reads the formulas with their version.
  ErrorCode readArchivedFormulas(QMArchive&, const FormulaOrder&, bool described, NameOfAttribute);
  ErrorCode writeDescribedFormulas(QMArchive&, const FormulaOrder&) const;
  ErrorCode readDescribedFormulas(QMArchive&, const FormulaOrder&, RDReportDefinition&);

  std::vector<AttributeFormula> formulas_;  // by pass, then by attribute; empty in nearly every format

 private:
  bool anyFormulaHasText() const;
  void copyFormulas(const RDFormatOptionsBase&);
  template <class Step>
  ErrorCode lastFailureOf(Step);
  RDFormulaFieldDefinition* storedFormula(uint8_t attribute) const;
  void takeStoredFormula(uint8_t attribute, RDFormulaFieldDefinition*, NameOfAttribute, bool archived);
};

ErrorCode readArchivedFormula(QMArchive&, FormulaReference&);  // Reads an archived object, which may be null.

// The result is null after an error.
template <class Format>
ErrorCode loadNewFormat(QMTSLVStream& stream, std::unique_ptr<Format>& result) {
  result = std::make_unique<Format>();
  const ErrorCode failure = result->ReadTSLV(stream);
  if (failure) result = nullptr;
  return failure;
}

// A copy shares the values until one of the two changes them, and has duplicates of the formulas.
template <class V, class A>
class RDFormat : public RDFormatOptionsBase {
 public:
  using Values = V;
  RDFormat() = default;
  explicit RDFormat(V values) { SetValues(std::move(values)); }

  const std::shared_ptr<const V>& values() const { return values_; }
  const V& operator*() const { return *values_; }
  const V* operator->() const { return values_.get(); }
  V& edit() {  // Use the answer for one change, and don't keep it. Formulas stay.
    if (values_.use_count() > 1) values_ = std::make_shared<V>(*values_);
    return const_cast<V&>(*values_);
  }
  void SetValues(V values) {
    values_ = values == *sharedDefaults<V>() ? sharedDefaults<V>() : std::make_shared<V>(std::move(values));
  }

  RDFormulaFieldDefinition* GetFormula(A a) const { return formula(uint8_t(a), Pass::Conditional); }
  bool HasFormula(A a) const { return hasText(GetFormula(a)); }
  void SetFormula(A a, RDFormulaFieldDefinition* f) { setFormula(uint8_t(a), Pass::Conditional, f); }
  void CopyFormula(A a, const RDFormat& from) { copyFormula(uint8_t(a), from); }
  RDFormulaFieldDefinition* GetHighlightFormula(A a) const { return formula(uint8_t(a), Pass::Highlight); }
  void SetHighlightFormula(A a, RDFormulaFieldDefinition* f) { setFormula(uint8_t(a), Pass::Highlight, f); }

  // Gives the values in force for the context's record: the format's own if there is no reader or no formula.
  // The result is null after an error.
  ErrorCode Evaluate(const FormulaContext& context, std::shared_ptr<const V>& result) const {
    if (context.reader && HasFormulas()) return evaluateFormulas(context, result);
    result = values_;
    return 0;
  }

  // Readers begin from the defaults; after an error the values are those from before.
  ErrorCode SaveTSLV(QMTSLVStream& stream) override { return WriteTSLV(stream); }
  ErrorCode WriteTSLV(QMTSLVStream&) const;
  ErrorCode ReadTSLV(QMTSLVStream&);
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode WriteArchive(QMArchive&) const;  // Writes the slot form. Also called StoreToMemory.
  ErrorCode ReadArchive(QMArchive&, RDReportDefinition&);

 protected:
  ErrorCode applyFormula(const AttributeFormula& one, const FormulaContext& context, V& resolved) const {
    return RDFormatOptionsBase::applyFormula(one, table().attributes[one.attribute], context, *values_,
                                             resolved);
  }

 private:
  static const FormatTable<V>& table() { return formatTable<V>(); }
  static const FormulaOrder& copied() { return table().copied.count ? table().copied : table().stored; }
  static std::string nameOf(uint8_t attribute, bool archived) {
    const Attribute<V>& row = table().attributes[attribute];
    return archived && row.archivedName ? row.archivedName : formulaNameText(row.name);
  }
  V& stored() const { return const_cast<V&>(*values_); }  // for steps, which only read it while storing
  void takeRead(V& values) {
    if (table().settle) table().settle(values);
    SetValues(std::move(values));
  }
  ErrorCode evaluateFormulas(const FormulaContext&, std::shared_ptr<const V>& result) const;

  std::shared_ptr<const V> values_ = sharedDefaults<V>();
};

template <class V, class A>
ErrorCode RDFormat<V, A>::evaluateFormulas(const FormulaContext& context,
                                           std::shared_ptr<const V>& result) const {
  result = nullptr;
  auto resolved = std::make_shared<V>(*values_);
  for (const AttributeFormula& one : formulas_)
    if (auto e = applyFormula(one, context, *resolved)) return e;
  if (table().resolved) table().resolved(*resolved);
  result = std::move(resolved);
  return 0;
}

template <class V, class A>
ErrorCode RDFormat<V, A>::WriteTSLV(QMTSLVStream& stream) const {
  if (auto e = stream.BeginRecord(table().definitionTag, kRecordVersion, table().definitionLengthSize))
    return e;
  FieldSink sink(stream, true);
  if (auto e = Transfer(sink, stored(), table().values)) return e;
  if (auto e = saveFormulas(stream, table().stored)) return e;
  return stream.EndRecord();
}

template <class V, class A>
ErrorCode RDFormat<V, A>::ReadTSLV(QMTSLVStream& stream) {
  uint16_t version = kRecordVersion;
  uint32_t length;
  if (auto e = stream.FindRecord(table().definitionTag, version, QMTSLVStream::kEndOfContents, length))
    return e;
  V values;
  FieldSink sink(stream, false);
  if (auto e = Transfer(sink, values, table().values)) return e;
  if (auto e = loadFormulas(stream, table().stored, nameOf)) return e;
  takeRead(values);
  return stream.EndReadRecord();
}

template <class V, class A>
ErrorCode RDFormat<V, A>::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  if (table().archiveHasBase)
    if (auto e = archive.ReadVersion({kArchiveVersion})) return e;
  V values;
  FieldSink sink(archive);
  if (auto e = Transfer(sink, values, table().archive)) return e;
  if (auto e = readArchivedFormulas(archive, table().archived, table().archiveDescribesFormulas, nameOf))
    return e;
  takeRead(values);
  return 0;
}

template <class V, class A>
ErrorCode RDFormat<V, A>::WriteArchive(QMArchive& archive) const {
  FieldSink sink(archive);
  if (auto e = TransferFields(sink, stored(), table().slot)) return e;
  return writeDescribedFormulas(archive, copied());
}

template <class V, class A>
ErrorCode RDFormat<V, A>::ReadArchive(QMArchive& archive, RDReportDefinition& report) {
  V values;
  FieldSink sink(archive);
  if (auto e = TransferFields(sink, values, table().slot)) return e;
  if (auto e = readDescribedFormulas(archive, copied(), report)) return e;
  takeRead(values);
  return 0;
}

}  // namespace vr
