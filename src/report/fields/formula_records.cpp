// The stored forms of a formula field. Its code is never stored; its properties are, so that its level is
// known before it compiles.
//
//   119 { 118 { 113, count, references, text, kind, format attribute, properties, [syntax] }
//         [uses alerts], [assigns shared] }
//   archive       base, version, text, kind, format attribute, fewer properties, fields, version
//   description   name, text, syntax, kind, format attribute, uses alerts, assigns shared
#include "platform/base/enum_size.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

// The outer record, 119, encloses the inner one, 118.
constexpr uint16_t kFormulaBaseTag = 118, kFormulaTag = 119;

// The order here is the stored order within the inner record. Moving or inserting a step would
// make existing records read into the wrong properties.
constexpr Step<FLProperties> kProperties[] = {
    field<&FLProperties::UsesRecordData>(As::Short),
    field<&FLProperties::UsesSummaries>(As::Short),
    field<&FLProperties::NeedsPrintTime>(As::Short),
    field<&FLProperties::UsesCurrentDateTime>(As::Short),
    field<&FLProperties::ComparesStrings>(As::Short),
    field<&FLProperties::AssignsGlobalOrShared>(As::Short),
    field<&FLProperties::UsesRunningTotals>(As::Short),
};
// These follow the inner record instead of extending it, since the optional syntax already stands
// at its end.
constexpr Step<FLProperties> kLaterProperties[] = {
    field<&FLProperties::UsesAlerts>(As::Short, {.group = 1}),
    field<&FLProperties::AssignsShared>(As::Short, {.group = 2}),
};
// Not the same list as kProperties: ComparesStrings and UsesRunningTotals are absent, so the two
// tables can't be merged without shifting what follows in an archive.
constexpr Step<FLProperties> kArchivedProperties[] = {
    field<&FLProperties::UsesRecordData>(As::Short),
    field<&FLProperties::UsesSummaries>(As::Short),
    field<&FLProperties::NeedsPrintTime>(As::Short),
    field<&FLProperties::UsesCurrentDateTime>(As::Short),
    field<&FLProperties::AssignsGlobalOrShared>(As::Short),
};

// The level is the index, and the value is the bit that describeKind sets: level 0 gives 0x08,
// level 1 gives 0x02. The bits don't rise with the level, so they can't be computed by a shift.
constexpr uint8_t kDescribedLevels[] = {0x08, 0x02, 0x04};  // by EvaluationLevel
static_assert(std::size(kDescribedLevels) == enumSize<EvaluationLevel>());

}  // namespace

// Shared by the record and the archive, so a change to these steps alters both stored forms.
ErrorCode RDFormulaFieldDefinition::transferTextAndKind(FieldSink& sink) {
  static constexpr Step<RDFormulaFieldDefinition> kSteps[] = {
      field<&RDFormulaFieldDefinition::text_>(As::Text),
      field<&RDFormulaFieldDefinition::kind_>(As::Compact),
      field<&RDFormulaFieldDefinition::formatAttribute_>(As::Compact),
  };
  return TransferFields(sink, *this, kSteps);
}

ErrorCode RDFormulaFieldDefinition::transferRecord(FieldRecordSink& sink) {
  // Refused before the first record is opened, so nothing of the formula has been written when the
  // error returns.
  if (sink.StoresOlderFormat() && syntax_ == FLSyntax::Basic)
    return QMSetError(error::basicSyntaxNotInOldFormat);
  // Reading may fill a field that already held a formula. Whatever the record can leave out has to
  // be reset first, or the old value would survive: a record without a syntax means Vantrel, and
  // missing later properties keep their defaults.
  if (!sink.IsStoring()) {
    dropCompiled();
    compiled_.properties = {};
    compiled_.fields.clear();
    named_.Set({}, CountedAs::Nothing);
    syntax_ = FLSyntax::Vantrel;
  }
  auto transferBase = [&]() -> ErrorCode {
    if (auto e = RDFieldDefinition::transferRecord(sink)) return e;
    if (auto e = sink.References(named_.Get())) return e;
    if (auto e = transferTextAndKind(sink)) return e;
    if (auto e = TransferFields(sink, compiled_.properties, kProperties)) return e;
    // On reading, the syntax is taken if the inner record goes on after the properties; a shorter
    // one ends here without an error.
    return sink.HasMore() ? TransferValue(sink, syntax_, As::Compact) : 0;
  };
  return sink.Record(kFormulaTag, 4, [&] {
    if (auto e = sink.Record(kFormulaBaseTag, 4, transferBase)) return e;
    return TransferFields(sink, compiled_.properties, kLaterProperties);
  });
}

// When a report is read, the fields are counted once the formula has compiled.
ErrorCode RDFormulaFieldDefinition::ResolveFieldReferences(std::span<const DeferredFieldReference> stored) {
  std::vector<RDFieldDefinition*> fields;
  if (auto e = findStoredFields(stored, fields)) return e;
  // A use is counted at once if the formula is itself in use and its owner is idle. Otherwise the
  // fields are merely remembered, so that their changes are heard without keeping them in use.
  named_.Set(fields, IsUsed() && !ownerIsBusy() ? CountedAs::Use : CountedAs::Nothing);
  return 0;
}

// True means that the older format can hold the formula. It tests the same condition that makes
// transferRecord fail, so the two must change together.
bool RDFormulaFieldDefinition::CheckOlderFormat(std::string& message) const {
  if (syntax_ != FLSyntax::Basic) return true;
  appendOlderFormatReason(message, error::basicSyntaxNotInOldFormat);
  return false;
}

// The level is added to the flags with "or", which leaves the bits that the caller has set.
ErrorCode RDFormulaFieldDefinition::describeKind(QMTSLVStream& stream, uint8_t& flags) const {
  flags |= kDescribedLevels[size_t(GetEvaluationLevel())];
  if (auto e = stream.WriteBool(int(kind_))) return e;
  return stream.WriteBool(formatAttribute_);
}

ErrorCode RDFormulaFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteString(GetName())) return e;
  if (auto e = archive.WriteString(text_)) return e;
  const FLProperties& properties = GetProperties();
  // WriteBool gets whole numbers here, not just 0 and 1: a text attribute, for example, goes in as
  // 23. The order of the list is the order in the description.
  for (int word : {int(syntax_), int(kind_), formatAttribute_, int(properties.UsesAlerts),
                   int(properties.AssignsShared)})
    if (auto e = archive.WriteBool(word)) return e;
  return 0;
}

// The archive has no syntax, so the field keeps the one it has, which is Vantrel for a new field.
// The version stands before and after the contents, and the second reading shows that the fields
// between them were read to their proper end.
ErrorCode RDFormulaFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDFieldDefinition::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kFieldArchiveVersion})) return e;
  FieldSink sink(archive);
  if (auto e = transferTextAndKind(sink)) return e;
  if (auto e = TransferFields(sink, compiled_.properties, kArchivedProperties)) return e;
  std::vector<RDFieldDefinition*> fields;
  if (auto e = readArchivedFields(archive, fields)) return e;
  // Nothing has compiled yet, so the fields are listed without being counted as used.
  named_.Set(fields, CountedAs::Nothing);
  return archive.ReadVersion({kFieldArchiveVersion});
}

ErrorCode RDFormulaFieldDefinition::SerializeConditionFormula(QMArchive& archive,
                                                              const RDFormulaFieldDefinition* formula) {
  return writeOptionalDescription(archive, formula);
}

ErrorCode RDFormulaFieldDefinition::ReadConditionFormula(QMArchive& archive, RDFieldManager& manager,
                                                         FormulaReference& formula) {
  // Zero means that there is no formula; the field then stays null and the reference is cleared at
  // the end. An error on the way returns before that, with the caller's reference as it was.
  int16_t present;
  if (auto e = archive.ReadShort(present)) return e;
  RDFieldDefinition* field = nullptr;
  if (present)
    if (auto e = manager.ReadEmbeddedField(archive, field)) return e;
  // The manager can return a field of another kind, so this test must come before the static_cast
  // below.
  if (field && !field->IsFormulaField()) return QMSetError(error::unsupportedVersion);
  formula.Set(static_cast<RDFormulaFieldDefinition*>(field));
  return 0;
}

}  // namespace vr
