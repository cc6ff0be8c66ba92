// The properties of report objects that are attributes of a format. Whether the object may change is asked
// only when something would: a put of the present value succeeds at any time.
#pragma once
#include "automation/served/properties.h"
#include "report/bands/design_limits.h"
#include "report/formats/border.h"
#include "report/formats/field_format.h"
#include "report/objects/object_format.h"

namespace vr {

class RDReportObjectProxy;
using ObjectLook = RDReportObjectFormatInstance;

class BorderCopy {
 public:
  using Attribute = BorderAttribute;
  struct After {};
  static const RDAdornmentType& current(const RDReportObjectProxy&);
  explicit BorderCopy(RDReportObjectProxy& proxy) : proxy_(proxy), copy_(current(proxy)) {}
  RDAdornmentType& part() { return copy_; }
  Status apply(After);

 private:
  RDReportObjectProxy& proxy_;
  RDAdornmentType copy_;
};

class ObjectFormatCopy {
 public:
  using Attribute = ObjectAttribute;
  struct After {};
  static const RDReportObjectFormat& current(const RDReportObjectProxy&);
  explicit ObjectFormatCopy(RDReportObjectProxy& proxy) : proxy_(proxy), copy_(current(proxy)) {}
  RDReportObjectFormat& part() { return copy_; }
  Status apply(After);

 private:
  RDReportObjectProxy& proxy_;
  RDReportObjectFormat copy_;
};

template <auto Member>
constexpr FormatProperty<BorderCopy, Member> border(BorderAttribute formula) {
  return {.formula = formula, .need = Need::Object};
}
// A property that handlers of format events cannot change.
constexpr auto inDesign(auto line) {
  line.need = Need::Ready;
  return line;
}
template <auto Member>
constexpr auto lineStyle(BorderAttribute formula) {
  return border<Member>(formula).within(vrLSNoLine, vrLSDotLine, error::invalidLineStyle);
}
template <auto Member>
constexpr FormatProperty<ObjectFormatCopy, Member> objectFormat(ObjectAttribute formula) {
  return {.formula = formula, .need = Need::Object};
}

// ---- The format of a field object's value. Most puts depart from the system's defaults.

enum class Departing : uint8_t { Stays, Departs };
inline constexpr Departing Stays = Departing::Stays, Departs = Departing::Departs;

class FieldFormatCopy {
 public:
  using After = Departing;
  explicit FieldFormatCopy(RDReportObjectProxy&);
  static const RDFieldFormat& whole(const RDReportObjectProxy&);
  RDFieldFormat& whole() { return copy_; }
  // Records the change, and gives the object the copy.
  Status apply(After);

 protected:
  static bool showsCurrency(const RDReportObjectProxy&);
  RDReportObjectProxy& proxy_;

 private:
  RDFieldFormat copy_;
};

template <auto Part, class A>
class FieldFormatPart : public FieldFormatCopy {
 public:
  using Attribute = A;
  using FieldFormatCopy::FieldFormatCopy;
  static const auto& current(const RDReportObjectProxy& proxy) { return whole(proxy).*Part; }
  auto& part() { return whole().*Part; }
};

// A currency has a format of its own; all other numbers share one.
class NumericFormatCopy : public FieldFormatCopy {
 public:
  using Attribute = NumericAttribute;
  using FieldFormatCopy::FieldFormatCopy;
  static const RDNumericFieldFormat& current(const RDReportObjectProxy& proxy) {
    return showsCurrency(proxy) ? whole(proxy).currency : whole(proxy).number;
  }
  RDNumericFieldFormat& part() { return showsCurrency(proxy_) ? whole().currency : whole().number; }
};

//   static constexpr auto NegativeType =
//       numeric<&NumberValues::negativeType>(NumericAttribute::NegativeType, Departs).within(0, 3);
//   static constexpr auto DecimalPlaces =
//       numeric<&NumberValues::decimalPlaces,
//       &NumberValues::SetDecimalPlaces>(NumericAttribute::DecimalPlaces, Departs);
using NumberValues = RDNumericFieldFormatInstance;
template <auto Member, auto Setter = nullptr>
constexpr FormatProperty<NumericFormatCopy, Member, Setter> numeric(std::optional<NumericAttribute> formula,
                                                                    Departing after) {
  return {.formula = formula, .after = after, .need = Need::Object};
}
// Properties of the other formats are written in the same way:
// dateFormat<&RDDateFieldFormatInstance::order>(DateAttribute::Order, Departs).
template <auto Member>
constexpr FormatProperty<FieldFormatPart<&RDFieldFormat::common, CommonAttribute>, Member> commonFormat(
    CommonAttribute formula, Departing after) {
  return {.formula = formula, .after = after, .need = Need::Object};
}
template <auto Member>
constexpr FormatProperty<FieldFormatPart<&RDFieldFormat::boolean, BooleanAttribute>, Member> booleanFormat(
    BooleanAttribute formula, Departing after) {
  return {.formula = formula, .after = after, .need = Need::Object};
}
template <auto Member>
constexpr FormatProperty<FieldFormatPart<&RDFieldFormat::date, DateAttribute>, Member> dateFormat(
    DateAttribute formula, Departing after) {
  return {.formula = formula, .after = after, .need = Need::Object};
}
template <auto Member>
constexpr FormatProperty<FieldFormatPart<&RDFieldFormat::time, TimeAttribute>, Member> timeFormat(
    TimeAttribute formula, Departing after) {
  return {.formula = formula, .after = after, .need = Need::Object};
}
template <auto Member>
constexpr FormatProperty<FieldFormatPart<&RDFieldFormat::string, StringAttribute>, Member> stringFormat(
    std::optional<StringAttribute> formula, Departing after) {
  return {.formula = formula, .after = after, .need = Need::Object};
}
// Twips, as far as any design reaches.
template <auto Member>
constexpr auto textLength(std::optional<StringAttribute> formula) {
  return stringFormat<Member>(formula, Stays).within(-kLongestDesignLength, kLongestDesignLength);
}

}  // namespace vr
