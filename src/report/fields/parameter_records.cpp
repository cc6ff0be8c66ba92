// The three stored forms of a parameter. They hold nearly the same values, each in an order of its own.
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"
#include "report/fields/parameter_field.h"

namespace vr {
namespace {

constexpr uint16_t kParameterTag = 122;
constexpr uint16_t kArchivedWithDefaults = 0x501, kArchivedWithEditing = 0x502, kArchivedWithDates = 0x503;
constexpr uint16_t kLimitsStream = 0x601;  // beside the archives of older reports

// The working copy that the stored forms write from or read into, so that a parameter's own
// settings change only after a whole read. The brace initializers further down rely on the order
// settings, name, sequence number, type. Where settings alone are expected, a whole Stored can be
// passed and just its base part is taken.
struct Stored : ParameterSettings {
  std::string name;
  uint16_t sequenceNumber = 0;
  FieldType type = FieldType::String;
  const RDFieldDefinition* linkedField = nullptr;
};

// In a record the link goes through Reference and linkedFieldName is left alone;
// ResolveFieldReferences sets it afterwards. In an archive the field itself is read and gives its
// formula name, while a null field leaves the name as it was. The archive branch can only read,
// which suffices because SerializeEx refuses to store.
ErrorCode linkedField(FieldSink& sink, Stored& stored) {
  if (sink.Records()) return static_cast<FieldRecordSink&>(sink).Reference(stored.linkedField);
  RDFieldDefinition* field = nullptr;
  if (auto e = RDFieldDefinition::ReadArchived(*sink.Archive(), field)) return e;
  if (field) stored.linkedFieldName = field->GetFormulaName();
  return 0;
}

// The values are transferred by stored.type, so a list of steps must have the type before this
// step.
ErrorCode defaultValues(FieldSink& sink, Stored& stored) {
  return TransferList(sink, stored.defaults, As::Word, [&](ParameterDefault& entry) {
    return DSDataValue::TransferTyped(sink, stored.type, entry.value);
  });
}

// Transfers no count: it walks the entries that defaultValues has made and therefore has to come
// after it.
ErrorCode descriptions(FieldSink& sink, Stored& stored) {
  for (ParameterDefault& entry : stored.defaults) {
    // A record being read may end before any of the descriptions. With three entries and one text
    // left, the second and third keep the description they have.
    if (!sink.IsStoring() && sink.Records() && sink.BytesLeft() == 0) break;
    if (auto e = sink.Text(entry.description)) return e;
  }
  return 0;
}

// The maximum comes before the minimum here, whereas dateLimits has the minimum first.
ErrorCode numberLimits(FieldSink& sink, Stored& stored) {
  static constexpr Step<ParameterLimits> kSteps[] = {
      field<&ParameterLimits::enabled>(As::Short),
      field<&ParameterLimits::maximum>(As::Double),
      field<&ParameterLimits::minimum>(As::Double),
  };
  return TransferFields(sink, stored.limits, kSteps);
}

ErrorCode dateLimits(FieldSink& sink, Stored& stored) {
  ParameterLimits& limits = stored.limits;
  for (int32_t* limit : {&limits.minimumDate, &limits.maximumDate, &limits.minimumTime, &limits.maximumTime,
                         &limits.minimumDateTime.day, &limits.minimumDateTime.seconds,
                         &limits.maximumDateTime.day, &limits.maximumDateTime.seconds})
    if (auto e = TransferValue(sink, *limit, As::Long)) return e;
  return 0;
}

// The order of the steps is the layout of the record, so moving one shifts the values after it.
// The name has no step here, and descriptions has no group because it checks for remaining bytes
// itself.
constexpr Step<Stored> kRecord[] = {
    field<&Stored::sequenceNumber>(As::Word),
    field<&Stored::prompt>(As::Text),
    field<&Stored::optionFlag>(As::Short),
    call<linkedField>(),
    field<&Stored::type>(As::Compact),
    call<defaultValues>(),
    call<numberLimits>({.group = 1}),
    field<&Stored::editMask>(As::Text, {.group = 1}),
    call<dateLimits>({.group = 1}),
    field<&Stored::parameterType>(As::Compact, {.group = 2}),
    field<&Stored::nullAllowed>(As::Short, {.group = 2}),
    field<&Stored::disallowEditing>(As::Short, {.group = 3}),
    field<&Stored::multipleValues>(As::Short, {.group = 4}),
    field<&Stored::discreteValues>(As::Short, {.group = 4}),
    field<&Stored::rangeValues>(As::Short, {.group = 4}),
    field<&Stored::placeInGroup>(As::Short, {.group = 5}),
    field<&Stored::groupNumber>(As::Word, {.group = 5}),
    field<&Stored::exclusiveGroup>(As::Short, {.group = 5}),
    field<&Stored::creationName>(As::Text, {.group = 6}),
    field<&Stored::discreteAndRangeValues>(As::Short, {.group = 7}),
    field<&Stored::optionWord>(As::Compact, {.group = 8}),
    field<&Stored::showDescriptionOnly>(As::Short, {.group = 9}),
    field<&Stored::sortMethod>(As::Compact, {.group = 9}),
    field<&Stored::sortOnDescription>(As::Short, {.group = 9}),
    call<descriptions>(),
};

// The linked field is kept by name, so reading needs no field to be found. The type occurs twice;
// when read, the second one replaces the first and decides how defaultValues takes its values.
constexpr Step<Stored> kDescription[] = {
    field<&Stored::name>(As::Text),
    field<&Stored::sequenceNumber>(As::Word),
    field<&Stored::prompt>(As::Text),
    field<&Stored::type>(As::Short),
    field<&Stored::optionFlag>(As::Short),
    field<&Stored::linkedFieldName>(As::Text),
    field<&Stored::type>(As::Short),  // once more, for the values
    call<defaultValues>(),
    field<&Stored::disallowEditing>(As::Short),
    call<numberLimits>(),
    field<&Stored::editMask>(As::Text),
    call<dateLimits>(),
    field<&Stored::parameterType>(As::Short),
    field<&Stored::nullAllowed>(As::Short),
    field<&Stored::multipleValues>(As::Short),
    field<&Stored::discreteValues>(As::Short),
    field<&Stored::rangeValues>(As::Short),
    field<&Stored::discreteAndRangeValues>(As::Short),
    field<&Stored::placeInGroup>(As::Short),
    field<&Stored::groupNumber>(As::Word),
    field<&Stored::exclusiveGroup>(As::Short),
    field<&Stored::creationName>(As::Text),
    field<&Stored::optionWord>(As::Short),
    field<&Stored::showDescriptionOnly>(As::Short),
    field<&Stored::sortMethod>(As::Short),
    field<&Stored::sortOnDescription>(As::Short),
    call<descriptions>(),
};

constexpr Step<Stored> kArchivedLimits[] = {
    call<numberLimits>(),
    field<&Stored::editMask>(As::Text),
    call<dateLimits>({.since = kArchivedWithDates}),
    field<&Stored::parameterType>(As::Short, {.since = kArchivedWithDates}),
    field<&Stored::nullAllowed>(As::Short, {.since = kArchivedWithDates}),
};

// Without this stream the limits, the edit mask and the two flags after them keep their initial
// values, and that is no failure.
ErrorCode archivedLimits(FieldSink& main, Stored& stored) {
  QMArchive* beside = main.Archive()->GetSlipStream(kLimitsStream);
  if (!beside) return 0;
  FieldSink sink(*beside);
  // The steps are chosen by version, which the new sink has to be told. At 0x502 the number limits
  // and the edit mask are read, but the steps marked 0x503 are left out.
  sink.version = main.version;
  return TransferFields(sink, stored, kArchivedLimits);
}

// An archive of version 0x501 gives the default values but not disallowEditing, which begins with
// 0x502.
constexpr Step<Stored> kArchived[] = {
    field<&Stored::sequenceNumber>(As::Word),
    field<&Stored::prompt>(As::Text),
    field<&Stored::optionFlag>(As::Short),
    call<linkedField>(),
    field<&Stored::type>(As::Short),
    call<defaultValues>({.since = kArchivedWithDefaults}),
    field<&Stored::disallowEditing>(As::Short, {.since = kArchivedWithEditing}),
    call<archivedLimits>(),
};
constexpr RecordForm<Stored> kArchivedForm{0, kArchivedWithDates, 0, kArchived, kFieldArchiveVersion};

// transferRecord and WriteEmbeddedDescription pass their result through here on success too, so 0
// must come out as 0.
ErrorCode wrapped(ErrorCode failure) {
  return withCause(error::parameterFieldNotStored, failure);
}

}  // namespace

ErrorCode ParameterDescription::Serialize(QMArchive& archive) {
  Stored stored{settings, name, sequenceNumber, type};
  FieldSink sink(archive);
  // Returning here leaves the description unchanged after a failed read. When storing, the
  // assignment below just puts the same values back.
  if (auto e = TransferFields(sink, stored, kDescription)) return e;
  *this = {stored.name, stored.sequenceNumber, stored.type, stored};
  return 0;
}

void RDPromptingVarFieldDefinition::takeStored(uint16_t sequenceNumber, FieldType type,
                                               ParameterSettings settings) {
  takeSequenceNumber(sequenceNumber);
  if (type != GetValueType()) takeValueType(type);
  settings_ = std::move(settings);
  // The archived form carries no creation name, so the field's name stands in. The base class has
  // to be read before takeStored is called, or GetName() would give the name from before.
  if (settings_.creationName.empty()) settings_.creationName = GetName();
  // Overrides what was stored: a false read for a parameter that is not from the database becomes
  // true.
  if (!IsFromDatabase()) settings_.nullAllowed = true;
}

ErrorCode RDPromptingVarFieldDefinition::transferRecord(FieldRecordSink& sink) {
  Stored stored;
  if (sink.IsStoring()) {
    stored = {settings_, {}, sequenceNumber_, GetValueType()};
    // The settings know the linked field by name only, but the record wants the field. Without a
    // manager or a name the reference is stored as null.
    if (const RDFieldManager* manager = GetFieldManager(); manager && !stored.linkedFieldName.empty())
      stored.linkedField = manager->FindDatabaseFieldByAnyName(stored.linkedFieldName);
  }
  // The base class writes into the same record, ahead of the parameter's steps, and reading must
  // keep to that order.
  const ErrorCode failure = sink.Record(kParameterTag, 4, [&] {
    if (auto e = RDFieldDefinition::transferRecord(sink)) return e;
    return TransferFields(sink, stored, kRecord);
  });
  if (!failure && !sink.IsStoring()) takeStored(stored.sequenceNumber, stored.type, stored);
  return wrapped(failure);
}

// A parameter's record makes one reference, hence fields[0]. If it is absent or null,
// linkedFieldName stays as it is.
ErrorCode RDPromptingVarFieldDefinition::ResolveFieldReferences(
    std::span<const DeferredFieldReference> stored) {
  std::vector<RDFieldDefinition*> fields;
  if (auto e = findStoredFields(stored, fields)) return e;
  if (!fields.empty() && fields[0]) settings_.linkedFieldName = fields[0]->GetFormulaName();
  return 0;
}

// Serialize also assigns to its object, so this const method gives it a temporary. The archive
// must be storing, since values read here would be lost with that temporary.
ErrorCode RDPromptingVarFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return wrapped(e);
  return wrapped(
      ParameterDescription{GetName(), sequenceNumber_, GetValueType(), settings_}.Serialize(archive));
}

// Old archives are read but not written.
ErrorCode RDPromptingVarFieldDefinition::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  if (auto e = RDFieldDefinition::SerializeEx(archive)) return wrapped(e);
  Stored stored;
  FieldSink sink(archive);
  if (auto e = Transfer(sink, stored, kArchivedForm)) return wrapped(e);
  takeStored(stored.sequenceNumber, stored.type, stored);
  return 0;
}

}  // namespace vr
