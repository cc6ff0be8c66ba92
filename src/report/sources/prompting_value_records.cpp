// The stored forms of prompted values.
#include "report/fields/field_manager.h"
#include "report/sources/parameters.h"
#include "report/sources/prompting_value.h"
#include "report/sources/source_records.h"
#include "values/data_value.h"

namespace vr {

struct DSPromptingVarValue::Stored {
  // The versions of the older forms, which have a single value and no ranges.
  static constexpr uint16_t kOlderRecord = 0x700, kOlderArchive = 0x500;

  uint32_t parameter = 0;
  FieldType type = FieldType::Unknown;
  bool isOldForm = false;
  bool hasRanges = false;
  std::vector<ValueBytes> values;
  std::vector<uint8_t> rangeFlags;
  int16_t reserved = 0;
  bool given = true;

  static ErrorCode TransferValues(FieldSink& sink, Stored& stored) {
    return TransferList(sink, stored.values, As::Word, [&](ValueBytes& value) {
      return DSDataValue::TransferTyped(sink, stored.type, value);
    });
  }
  static ErrorCode TransferBody(FieldSink& sink, Stored& stored) {
    static constexpr Step<Stored> kBody[] = {
        field<&Stored::hasRanges>(As::Short),
        call<TransferValues>(),
        valueList<&Stored::rangeFlags, As::Byte>(As::Word),
    };
    stored.isOldForm = sink.version == (sink.Records() ? kOlderRecord : kOlderArchive);
    if (!stored.isOldForm) return TransferFields(sink, stored, kBody);
    stored.values.resize(1);
    return DSDataValue::TransferTyped(sink, stored.type, stored.values.front());
  }
  static ErrorCode TransferRecord(FieldSink& sink, Stored& stored) {
    static constexpr Step<Stored> kSteps[] = {
        field<&Stored::parameter>(As::DWord),
        field<&Stored::type>(As::Compact),
        call<TransferBody>(),
        field<&Stored::reserved>(As::Short, {.group = 1}),
        field<&Stored::given>(As::Short, {.group = 2}),
    };
    sink.stopTag = kParametersEntryEnd;
    return Transfer(sink, stored, RecordForm<Stored>{49, kSourceRecordVersion, 4, kSteps});
  }
  static ErrorCode TransferArchive(FieldSink& sink, Stored& stored) {
    static constexpr Step<Stored> kSteps[] = {
        field<&Stored::parameter>(As::Word),
        field<&Stored::type>(As::Compact),
        call<TransferBody>(),
    };
    return Transfer(sink, stored, RecordForm<Stored>{0, kOlderArchive + 1, 0, kSteps, kOlderArchive});
  }
};

DSPromptingVarValue::Stored DSPromptingVarValue::toStored() const {
  Stored stored{.parameter = field_->GetSequenceNumber(),
                .type = field_->GetValueType(),
                .hasRanges = rangeKind_,
                .given = valuesSet_};
  for (const Range& range : values_) {
    stored.values.push_back(range.start);
    if (!rangeKind_) continue;
    stored.values.push_back(range.end);
    stored.rangeFlags.push_back(range.info);
  }
  return stored;
}

ErrorCode DSPromptingVarValue::takeStored(const Stored& stored, const RDFieldManagerInterface* fields) {
  RDPromptingVarFieldDefinition* field = fields && stored.parameter <= UINT16_MAX
                                             ? fields->FindParameterFieldById(uint16_t(stored.parameter))
                                             : nullptr;
  if (!field) return QMSetError(error::unsupportedVersion);
  const std::vector<ValueBytes>& values = stored.values;
  if (stored.hasRanges && values.size() != 2 * stored.rangeFlags.size())
    return QMSetError(error::unsupportedVersion);

  RemoveAllValues();
  SetField(field);
  if (field->GetValueType() != stored.type) return 0;
  if (stored.isOldForm) {
    SetSingleValue(values.front().data());
    return 0;
  }
  // The field may take another kind of values by now. Then the next merge drops these.
  rangeKind_ = stored.hasRanges;
  for (size_t i = 0; i < values.size(); i += rangeKind_ ? 2 : 1) {
    if (rangeKind_)
      keep({values[i], values[i + 1], stored.rangeFlags[i / 2]});
    else
      keep({values[i], values[i], kBothBoundsIncluded});
  }
  valuesSet_ = stored.given;
  return 0;
}

ErrorCode DSPromptingVarValue::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  Stored stored = toStored();
  return Stored::TransferRecord(sink, stored);
}

ErrorCode DSPromptingVarValue::LoadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  Stored stored;
  if (auto e = Stored::TransferRecord(sink, stored)) return e;
  return takeStored(stored, fieldManagerOf(stream));
}

ErrorCode DSPromptingVarValue::TransferArchive(QMArchive& archive, const RDFieldManagerInterface& fields) {
  FieldSink sink(archive);
  Stored stored;
  if (sink.IsStoring()) stored = toStored();
  if (stored.hasRanges) stored.values.clear();
  ErrorCode failure = Stored::TransferArchive(sink, stored);
  // Without values an archive does not tell null from ranges, so the parameter is asked for again.
  if (!failure && !sink.IsStoring() && !stored.values.empty()) failure = takeStored(stored, &fields);
  return withCause(error::parameterValueNotLoaded, failure);
}

}  // namespace vr
