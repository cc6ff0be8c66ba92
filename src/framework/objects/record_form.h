// The stored fields of a class, described once: records and archives are written and read by them, and
// objects copied and compared.
//
//   constexpr Step<Margins> kMarginSteps[] = {
//       field<&Margins::left>(As::Long),
//       field<&Margins::mirrored>(As::Compact, {.group = 1}),  // came later: older reports end before it
//       list<&Margins::guides, kGuideForm>(As::Word),
//   };
//   constexpr RecordForm<Margins> kMarginForm{102, 0x700, 4, kMarginSteps};
//
//   if (auto e = Transfer(sink, margins, kMarginForm)) return e;
//
// Fields that a stored record lacks keep the values that they had.
#pragma once
#include <span>
#include <type_traits>

#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"

namespace vr {

// How a field is stored. Archives have words for compact numbers, and longs for compact long ones.
enum class As : uint8_t { Compact, CompactLong, Byte, Short, Word, Long, DWord, Double, Text };

// What fields go to or come from: a record or an archive.
class FieldSink {
 public:
  FieldSink(QMTSLVStream& records, bool storing) : records_(&records), storing_(storing) {}
  explicit FieldSink(QMArchive& archive) : archive_(&archive), storing_(archive.IsStoring()) {}

  bool IsStoring() const { return storing_; }
  QMTSLVStream* Records() const { return records_; }  // Exactly one of these two is not null.
  QMArchive* Archive() const { return archive_; }
  uint16_t SaveFormat() const { return records_ ? records_->SaveFormat : uint16_t(CurrentFormat); }
  uint64_t BytesLeft();  // What is left of the record, or of the archive.

  ErrorCode Number(As, int64_t&);  // what does not fit is cut, as by the writer for that form
  ErrorCode Count(As, int64_t&);   // what does not fit answers error::notSupported, and is not written
  ErrorCode Real(double&);
  ErrorCode Text(std::string&);
  ErrorCode OptionalText(std::optional<std::string>&);

  // Around the fields of a record; in an archive the version word stands before them. Begin leaves the
  // version that is transferred in `version`.
  ErrorCode Begin(uint16_t tag, uint16_t newestVersion, int lengthSize, uint16_t oldestVersion = 0);
  ErrorCode End();

  uint16_t version = UINT16_MAX;  // The version of the record that is being transferred.
  uint16_t stopTag = QMTSLVStream::kEndOfContents;  // before which a record is looked for

 private:
  QMTSLVStream* records_ = nullptr;
  QMArchive* archive_ = nullptr;
  bool storing_;
};

enum : uint8_t { InCurrentFormat = 1, InOlderFormat = 2, InBothFormats = 3 };
struct StepOptions {
  uint8_t group = 0;                // above 0: read only while bytes are left when its first step comes
  uint8_t formats = InBothFormats;  // which save formats write it; readers tell by `group` or `since`
  uint16_t since = 0;               // records of an older version lack it
};

template <class V>
struct Step {
  ErrorCode (*transfer)(FieldSink&, V&, As);
  void (*copy)(V& to, const V& from);  // If null, the field is not copied.
  bool (*equal)(const V&, const V&);   // If null, the field is not compared.
  As as = As::Compact;
  StepOptions options;
};

template <class V>
using Steps = std::type_identity_t<std::span<const Step<V>>>;  // a plain array will do

template <class V>
struct RecordForm {
  uint16_t tag;      // archives have none
  uint16_t version;  // the newest; archives begin with it
  uint8_t lengthSize;  // of the record's length in its header: 0, 1, 2 or 4 bytes (record_stream.h)
  std::span<const Step<V>> steps;
  uint16_t oldestVersion = 0;  // Only for archives.
};

// ---- The fields one after another, without a record of their own

template <class V>
ErrorCode TransferFields(FieldSink& sink, V& v, Steps<V> steps) {
  const uint8_t format = sink.SaveFormat() == OlderFormat ? InOlderFormat : InCurrentFormat;
  uint8_t group = 0;
  bool present = true;
  for (const Step<V>& step : steps) {
    if (step.options.since > sink.version) continue;
    if (sink.IsStoring()) {
      if (!(step.options.formats & format)) continue;
    } else {
      if (step.options.group != group) {
        group = step.options.group;
        present = !group || sink.BytesLeft() > 0;
      }
      if (!present) continue;
    }
    if (auto e = step.transfer(sink, v, step.as)) return e;
  }
  return 0;
}

template <class V>
ErrorCode Transfer(FieldSink& sink, std::type_identity_t<V>& v, const RecordForm<V>& form) {
  const uint16_t outer = sink.version;
  ErrorCode e = sink.Begin(form.tag, form.version, form.lengthSize, form.oldestVersion);
  if (!e) e = TransferFields(sink, v, form.steps);
  sink.version = outer;
  return e ? e : sink.End();
}

template <class V>
void CopyFields(V& to, const V& from, Steps<V> steps) {
  for (const Step<V>& step : steps)
    if (step.copy) step.copy(to, from);
}
template <class V>
bool EqualFields(const V& a, const V& b, Steps<V> steps) {
  return std::all_of(steps.begin(), steps.end(), [&](auto& step) { return !step.equal || step.equal(a, b); });
}

// ---- Single values: numbers, enumerations, texts, points, sizes, rectangles

template <class T>
ErrorCode TransferValue(FieldSink& sink, T& v, As as) {
  if constexpr (std::is_same_v<T, std::string>) {
    return sink.Text(v);
  } else if constexpr (std::is_same_v<T, std::optional<std::string>>) {
    return sink.OptionalText(v);
  } else if constexpr (std::is_floating_point_v<T>) {
    double d = v;
    if (auto e = sink.Real(d)) return e;
    if (!sink.IsStoring()) v = T(d);
  } else if constexpr (std::is_same_v<T, Point>) {
    if (auto e = TransferValue(sink, v.x, as)) return e;
    return TransferValue(sink, v.y, as);
  } else if constexpr (std::is_same_v<T, Size>) {
    if (auto e = TransferValue(sink, v.cx, as)) return e;
    return TransferValue(sink, v.cy, as);
  } else if constexpr (std::is_same_v<T, Rect>) {
    for (int32_t* side : {&v.left, &v.top, &v.right, &v.bottom})
      if (auto e = TransferValue(sink, *side, as)) return e;
  } else {
    int64_t n = int64_t(v);
    if (auto e = sink.Number(as, n)) return e;
    if (!sink.IsStoring()) v = T(n);
  }
  return 0;
}

// ---- Lists: a QMArray or std::vector as its count, then its items, each by ErrorCode transferItem(Item&).
// The list grows as items arrive, whatever the count says.

template <class List, class F>
ErrorCode TransferList(FieldSink& sink, List& list, As countAs, F&& transferItem) {
  int64_t count = list.end() - list.begin();
  if (auto e = sink.Count(countAs, count)) return e;
  if (sink.IsStoring()) {
    for (auto& item : list)
      if (auto e = transferItem(item)) return e;
    return 0;
  }
  list = List();
  return guarded([&]() -> ErrorCode {
    for (; count > 0; --count) {
      std::remove_reference_t<decltype(*list.begin())> item{};
      if (auto e = transferItem(item)) return e;
      if constexpr (requires { list.GetSize(); })
        list.Add(std::move(item));
      else
        list.push_back(std::move(item));
    }
    return 0;
  });
}

// ---- Steps

// The step for a member that is copied and compared as a whole.
template <class V, auto Member>
constexpr Step<V> wholeMemberStep(ErrorCode (*transfer)(FieldSink&, V&, As), As as, StepOptions options) {
  return {transfer, [](V& to, const V& from) { to.*Member = from.*Member; },
          [](const V& a, const V& b) { return a.*Member == b.*Member; }, as, options};
}

template <auto Member>
struct FieldStep {
  As as;
  StepOptions options;
  template <class V>
  constexpr operator Step<V>() const {
    return wholeMemberStep<V, Member>(
        [](FieldSink& sink, V& v, As as) { return TransferValue(sink, v.*Member, as); }, as, options);
  }
};
template <auto Member>
constexpr FieldStep<Member> field(As as, StepOptions options = {}) {
  return {as, options};
}

// A number that is always written and whose value does not matter to readers.
template <int Value>
struct ConstantStep {
  As as;
  StepOptions options;
  template <class V>
  constexpr operator Step<V>() const {
    return {[](FieldSink& sink, V&, As as) {
              int32_t value = Value;
              return TransferValue(sink, value, as);
            },
            nullptr, nullptr, as, options};
  }
};
template <int Value>
constexpr ConstantStep<Value> constant(As as, StepOptions options = {}) {
  return {as, options};
}

// A member with a record of its own.
template <auto Member, const auto& Form>
struct NestedStep {
  StepOptions options;
  template <class V>
  constexpr operator Step<V>() const {
    return {[](FieldSink& sink, V& v, As) { return Transfer(sink, v.*Member, Form); },
            [](V& to, const V& from) { CopyFields(to.*Member, from.*Member, Form.steps); },
            [](const V& a, const V& b) { return EqualFields(a.*Member, b.*Member, Form.steps); }, As::Compact,
            options};
  }
};
template <auto Member, const auto& Form>
constexpr NestedStep<Member, Form> nested(StepOptions options = {}) {
  return {options};
}

// A list whose items have a record each.
template <auto Member, const auto& Form>
struct ListStep {
  As as;
  StepOptions options;
  template <class V>
  constexpr operator Step<V>() const {
    return {
        [](FieldSink& sink, V& v, As as) {
          return TransferList(sink, v.*Member, as, [&](auto& item) { return Transfer(sink, item, Form); });
        },
        [](V& to, const V& from) { to.*Member = from.*Member; },
        [](const V& a, const V& b) {
          return std::equal((a.*Member).begin(), (a.*Member).end(), (b.*Member).begin(), (b.*Member).end(),
                            [](auto& x, auto& y) { return EqualFields(x, y, Form.steps); });
        },
        as, options};
  }
};
template <auto Member, const auto& Form>
constexpr ListStep<Member, Form> list(As countAs, StepOptions options = {}) {
  return {countAs, options};
}

// A list of single values.
template <auto Member, As ItemAs>
struct ValueListStep {
  As as;
  StepOptions options;
  template <class V>
  constexpr operator Step<V>() const {
    return wholeMemberStep<V, Member>(
        [](FieldSink& sink, V& v, As as) {
          return TransferList(sink, v.*Member, as,
                              [&](auto& item) { return TransferValue(sink, item, ItemAs); });
        },
        as, options);
  }
};
template <auto Member, As ItemAs>
constexpr ValueListStep<Member, ItemAs> valueList(As countAs, StepOptions options = {}) {
  return {countAs, options};
}

// Anything else: ErrorCode f(FieldSink&, V&).
template <auto Function>
struct CallStep {
  StepOptions options;
  template <class V>
  constexpr operator Step<V>() const {
    return {[](FieldSink& sink, V& v, As) -> ErrorCode { return Function(sink, v); }, nullptr, nullptr,
            As::Compact, options};
  }
};
template <auto Function>
constexpr CallStep<Function> call(StepOptions options = {}) {
  return {options};
}

}  // namespace vr
