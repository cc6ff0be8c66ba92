// How fields of a main report become the values of a subreport's parameters.
#include "report/fields/parameter_field.h"
#include "report/objects/subreport_links.h"
#include "report/sources/data_source_base.h"
#include "report/sources/prompting_value.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

// The value in the type of the parameter. A field's type may have changed since it was linked.
ErrorCode convertLinked(const void* value, FieldType from, FieldType to, ValueBytes& converted) {
  // Cleared first, so null and failing input both leave it empty. A null passes before the types
  // are compared, even where they would not fit.
  converted = {};
  if (!value) return 0;
  if (!CanFeedParameter(from, to)) return QMSetError(error::notSupported);
  // Equal types keep their bytes, also numeric ones. A number going to another type becomes a
  // double, whatever `to` is, so CanFeedParameter must admit only targets that can take one.
  const bool isNumber = from != to && from <= FieldType::Currency;  // the numeric types come first
  converted = isNumber ? ValueBytes::Of(DSDataValue::ToDouble(from, value)) : ValueBytes::Copy(to, value);
  return 0;
}

// Hands over everything that the main report's parameter holds, first the single values, then the
// ranges. If `held` is null, `value` gets its field but no values.
ErrorCode takeParameter(const RDPromptingVarFieldDefinition& from, const DSPromptingVarValue* held,
                        RDPromptingVarFieldDefinition& to, DSPromptingVarValue& value) {
  value.SetField(&to);
  const auto convert = [&](const void* bytes, ValueBytes& converted) {
    return convertLinked(bytes, from.GetValueType(), to.GetValueType(), converted);
  };
  ValueBytes start, end;
  for (size_t i = 0; held && i < held->GetDiscreteCount(); ++i) {
    if (auto e = convert(held->GetDiscreteValue(i), start)) return e;
    value.AddValue(start.data());
  }
  for (size_t i = 0; held && i < held->GetRangeCount(); ++i) {
    const DSPromptingVarValue::Range& range = *held->GetRange(i);
    if (auto e = convert(range.start.data(), start)) return e;
    if (auto e = convert(range.end.data(), end)) return e;
    // Only the two bounds are converted; `info` goes over as it is.
    if (auto e = value.AddRange(start.data(), end.data(), range.info)) return e;
  }
  return 0;
}

// Any other field gives exactly one value, that of the reader's current record.
ErrorCode takeCurrentValue(DSRecordReader& reader, RDFieldDefinition& from, RDPromptingVarFieldDefinition& to,
                           DSPromptingVarValue& value) {
  Ref<DSDataValue> current;
  const void* bytes = nullptr;
  ValueBytes converted;
  if (auto e = reader.GetValue(from, RecordSlot::Current, current)) return e;
  // Without a value object `bytes` stays null and `converted` empty, and this is still added as
  // one value.
  if (auto e = current ? current->GetValuePtr(bytes) : ErrorCode()) return e;
  if (auto e = convertLinked(bytes, from.GetValueType(), to.GetValueType(), converted)) return e;
  value.SetField(&to);
  value.AddValue(converted.data());
  return 0;
}

}  // namespace

// Each link's value goes to `subreport` as soon as it is complete, so after a failure those of the
// links before remain there.
ErrorCode DSRecordReader::GetLinkValues(const RDPromptingVarLinkObject& links,
                                        DSDataSourceParameters& subreport) {
  const DSDataSourceBase* source = GetDataSource();
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    for (auto& link : links.GetLinks()) {
      // The field pointers of the link are dereferenced below without a further check.
      if (!link->IsComplete()) continue;
      RDFieldDefinition& from = *link->GetMainReportField();
      auto value = std::make_unique<DSPromptingVarValue>();
      if (from.IsPromptingVarField()) {
        const auto& parameter = static_cast<const RDPromptingVarFieldDefinition&>(from);
        const DSPromptingVarValue* held =
            source ? source->GetParameters().FindPromptingValue(parameter.GetSequenceNumber()) : nullptr;
        // Comes before the conversion, which goes by the type of the subreport's parameter.
        link->FitParameter();
        if (auto e = takeParameter(parameter, held, *link->GetParameterField(), *value)) return e;
      } else if (auto e = takeCurrentValue(*this, from, *link->GetParameterField(), *value)) {
        return e;
      }
      // Also marks a parameter for which nothing was held.
      value->MarkGiven();
      subreport.SetValue(std::move(value));
    }
    return 0;
  });
  // Callers get this one error whichever link or step failed.
  return failure ? QMSetError(error::parameterValuesNotFound) : 0;
}

}  // namespace vr
