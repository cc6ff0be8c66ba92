// For the tests of fields: an ear for hints, and stored forms that are written out value by value.
#pragma once
#include <doctest/doctest.h>

#include "manager_tools.h"
#include "report/bands/section_layout.h"
#include "support/stored.h"
#include "support/test_report.h"

namespace vr::fieldTest {

using Hints = std::vector<int32_t>;

// Refers to a field, and notes what it hears.
struct Listener : QMObject {
  explicit Listener(RDFieldDefinition& to, CountedAs as = CountedAs::Use) : field(this, &to, as) {}
  void OnDependencyChanged(QMObject*, int32_t hint, intptr_t) override { hints.push_back(hint); }
  // Hands over the hints and empties the list, so each check sees what came since the one before.
  Hints heard() { return std::exchange(hints, {}); }

  // Declared before the reference, so the list already exists when the reference is made and still
  // exists when it is released.
  Hints hints;
  FieldReference field;
};

// The use lasts as long as the returned object. Called as a statement of its own, it begins and
// ends a use at once, which some cases do on purpose.
inline FieldReference use(RDFieldDefinition& field) {
  return FieldReference(nullptr, &field);
}

// Gives the names in the order of the walk, with their prefixes, so a field that is met twice
// would show twice.
inline std::vector<std::string> walked(RDFieldDefinition& field, FieldWalk walk) {
  FieldCollector fields;
  field.EnumerateFields(fields, walk);
  std::vector<std::string> names;
  for (const RDFieldDefinition* met : fields) names.push_back(met->GetFormulaName());
  return names;
}

// ---- Records

using Value = std::function<void(QMTSLVStream&)>;
using Values = std::vector<Value>;

// Captures by copy, because the value is written later, when the arguments are gone, and may be
// written more than once.
inline Value text(std::string v) {
  return [=](QMTSLVStream& stream) {
    must(stream.WriteStringInCharset(v));
  };
}
inline Value compact(auto v) {
  return [=](QMTSLVStream& stream) {
    must(stream.WriteCompactWord(uint16_t(v)));
  };
}
inline Value byte(uint8_t v) {
  return [=](QMTSLVStream& stream) {
    must(stream.WriteByte(v));
  };
}
// Takes an int, so that 0xFFFF and sizes can be passed as they are; the low 16 bits are written.
inline Value word(int v) {
  return [=](QMTSLVStream& stream) {
    must(stream.WriteWord(uint16_t(v)));
  };
}
inline Value longWord(int32_t v) {
  return [=](QMTSLVStream& stream) {
    must(stream.WriteLong(v));
  };
}
inline Value real(double v) {
  return [=](QMTSLVStream& stream) {
    must(stream.WriteDouble(v));
  };
}
// Joins several values into one, so a group can stand where a single value is expected. An empty
// list writes nothing.
inline Value all(Values values) {
  return [=](QMTSLVStream& stream) {
    for (const Value& value : values) value(stream);
  };
}
// The length is known only at the end, so the content must be written between the two calls.
// Records can be nested by passing one as a value of another.
inline Value record(uint16_t tag, int lengthSize, Values values, uint16_t version = 0x700) {
  return [=](QMTSLVStream& stream) {
    must(stream.BeginRecord(tag, version, lengthSize));
    all(values)(stream);
    must(stream.EndRecord());
  };
}
inline Value head(std::string name, FieldType type, int length, std::string heading = {}) {
  return record(113, 2, {text(name), compact(type), word(length), text(heading)});
}
inline Value reference(std::string name, FieldKind kind, int index) {
  return all({text(name), compact(kind), word(index)});
}
// A null name, kind 0 and index 0xFFFF, in the same order as a real reference, so readers can step
// over it like any other.
inline Value noReference() {
  return all(
      {[](QMTSLVStream& stream) { must(stream.WriteStringOrNull(nullptr)); }, compact(0), word(0xFFFF)});
}

template <class F>
std::string written(const TestReport& report, F&& write) {
  std::string bytes;
  must(report.write(bytes, write));
  return bytes;
}
// The values return nothing and report failure through must; guarded turns that into the result
// that write expects.
inline std::string recordBytes(const TestReport& report, const Value& value) {
  return written(report, [&](QMTSLVStream& stream) { return guarded([&] { value(stream); }); });
}
// Compares byte for byte. The expected values go through the same report's writer, so both sides
// are encoded alike.
inline bool isSavedAs(const TestReport& report, QMObject& field, const Value& expected) {
  return written(report, [&](QMTSLVStream& stream) { return field.SaveTSLV(stream); }) ==
         recordBytes(report, expected);
}
inline ErrorCode readInto(const TestReport& report, RDFieldDefinition& field, const Value& value) {
  return report.read(recordBytes(report, value),
                     [&](QMTSLVStream& stream) { return field.ReadTSLV(stream); });
}

// ---- Archives

inline std::string description(const RDFieldDefinition& field) {
  return stored::asArchive([&](QMArchive& archive) { return field.WriteEmbeddedDescription(archive); });
}
// Describes the field in an archive and reads it back through the manager of the other report, as
// when a field is pasted. The returned field belongs to that report and must not be used after it.
inline RDFieldDefinition& pasted(const RDFieldDefinition& field, TestReport& into,
                                 RDSection* section = nullptr) {
  RDFieldDefinition* read = nullptr;
  must(stored::fromArchive(description(field), [&](QMArchive& archive) {
    return into.fields().ReadEmbeddedField(archive, read, section);
  }));
  return *read;
}

}  // namespace vr::fieldTest
