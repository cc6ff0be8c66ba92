// One row for each member of a record that tells an option of a format: for both directions, and for the text
// of the option's conditional formula.
//
//   constexpr ExportFormatRow<ExportBooleanFormat, RDBooleanFieldFormatInstance> kBoolean[] = {
//       formatRow<&ExportBooleanFormat::outputType, &RDBooleanFieldFormatInstance::outputType>(
//           BooleanAttribute::OutputType)};
#pragma once
#include <span>
#include <string>

#include "output/export/layout/record_arena.h"
#include "platform/base/text.h"
#include "report/fields/formula_field.h"
#include "report/formats/format.h"

namespace vr {

template <class R, class V>
struct ExportFormatRow {
  void (*give)(R&, const V&);
  void (*take)(const R&, V&) = nullptr;   // Takes it from a library's record.
  const char*& (*formula)(R&) = nullptr;  // The place for the formula's text.
  int attribute = -1;                     // The attribute that has the formula.
};

// ---- How one member tells one option

// `take` also gets all values of the format, for options that correct each other.
struct AsItIs {
  static void give(const char*& to, const std::string& from) { to = from.c_str(); }
  static void give(uint32_t& to, const std::string& from) {  // its first character
    size_t position = 0;
    to = from.empty() ? 0 : nextCharacter(from, position);
  }
  template <class T, class From>
  requires(!std::is_same_v<From, std::string>) static void give(T& to, From from) { to = T(from); }

  template <class V>
  static void take(V&, std::string& to, const char* from) {
    to = from ? from : "";
  }
  template <class V>
  static void take(V&, std::string& to, uint32_t character) {
    to.clear();
    if (character) appendCharacter(to, character);
  }
  template <class V, class To, class From>
  requires(!std::is_same_v<To, std::string>) static void take(V&, To& to, From from) { to = To(from); }
};

struct Inverted {  // "shown" for Suppress
  static void give(int32_t& to, bool from) { to = !from; }
  template <class V>
  static void take(V&, bool& to, int32_t from) {
    to = from == 0;
  }
};

// A member that may have a formula beside its value.
template <class M>
constexpr auto& valueIn(M& member) {
  if constexpr (requires { member.formula; })
    return member.value;
  else
    return member;
}

template <auto Member, auto Option, class How>
struct FormatRowMaker {
  int attribute;
  template <class R, class V>
  constexpr operator ExportFormatRow<R, V>() const {
    ExportFormatRow<R, V> row{
        .give = [](R& record, const V& values) { How::give(valueIn(record.*Member), values.*Option); },
        .take = [](const R& record,
                   V& values) { How::take(values, values.*Option, valueIn(record.*Member)); },
        .attribute = attribute};
    if constexpr (requires(R & record) { (record.*Member).formula; })
      row.formula = [](R& record) -> const char*& {
        return (record.*Member).formula;
      };
    return row;
  }
};
template <auto Member, auto Option, class How = AsItIs>
constexpr FormatRowMaker<Member, Option, How> formatRow() {
  return {-1};
}
template <auto Member, auto Option, class How = AsItIs, class A>
constexpr FormatRowMaker<Member, Option, How> formatRow(A attribute) {
  return {int(attribute)};
}

// ---- All of a record

template <class R, class V, size_t N>
void giveValues(const ExportFormatRow<R, V> (&rows)[N], R& record, const V& values) {
  for (const auto& row : rows) row.give(record, values);
}

template <class R, class V, size_t N>
void takeValues(const ExportFormatRow<R, V> (&rows)[N], const R& record, V& values) {
  for (const auto& row : rows)
    if (row.take) row.take(record, values);
}

inline const char* formulaText(RecordArena& arena, const RDFormulaFieldDefinition* formula) {
  return formula ? arena.TextOrNull(formula->GetFormulaText()) : nullptr;
}

// Makes the record of a format as it stands in the design.
template <class R, class V, size_t N, class A>
R& describeFormat(RecordArena& arena, const ExportFormatRow<R, V> (&rows)[N], const RDFormat<V, A>& format) {
  R& record = arena.Make<R>();
  arena.Keep(format.values());
  for (const auto& row : rows) {
    row.give(record, *format);
    if (row.formula && row.attribute >= 0)
      row.formula(record) = formulaText(arena, format.GetFormula(A(row.attribute)));
  }
  return record;
}

}  // namespace vr
