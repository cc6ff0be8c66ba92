// The field manager's records and the references to its fields, as field_manager.h shows them.
//
// Older reports hold it as an archived object, which is only read:
//
//   1280, version, the definition, six lists   1281: three of cubes   1282: whether parameters are sorted
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/running_total.h"
#include "report/fields/stored_fields.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kFieldsTag = 111, kEndTag = 112;
constexpr uint16_t kArchivedWithCubes = 1281, kArchivedWithSorting = 1282;
constexpr FieldKind kCubeLists[] = {FieldKind::OlapDimension, FieldKind::OlapGeneration,
                                    FieldKind::OlapGridSummary};

struct StoredReference {
  FieldKind kind = FieldKind::Database;
  uint16_t index = kNoIndex;
};

struct RawReference {
  int16_t none;
  FieldKind kind;
  uint16_t index;
};
static_assert(sizeof(RawReference) == 6 && std::endian::native == std::endian::little);

ErrorCode readReference(QMTSLVStream& stream, StoredReference& reference) {
  uint16_t kind;
  if (auto e = stream.SkipString()) return e;  // the name is for people who look into the file
  if (auto e = stream.ReadCompactWord(kind)) return e;
  reference.kind = FieldKind(kind);
  return stream.ReadWord(reference.index);
}

ErrorCode writeReference(QMTSLVStream& stream, const std::string* name, const StoredReference& reference) {
  if (auto e = stream.WriteStringOrNull(name)) return e;
  if (auto e = stream.WriteBool(int(reference.kind))) return e;  // WriteBool also serves enumerations.
  return stream.WriteWord(reference.index);
}

ErrorCode badReference(ErrorCode cause = 0) {
  return QMSetError(error::badFieldReference, cause);
}

// A summary, or a formula without a name of its own, ends with its last use. While the last run still holds
// it, it serves only that. (An opened report would keep such a summary, and read the table that it adds up.)
// Formulas of highlighting are made anew when a report is read, and leave the stored ones without a use.
bool hasEnded(const RDFieldDefinition& field) {
  if (field.IsUsed()) return false;
  if (field.IsSummaryField()) return !static_cast<const RDSummaryFieldDefinition&>(field).IsInReport();
  if (!field.IsFormulaField()) return false;
  const FLFormulaKind kind = static_cast<const RDFormulaFieldDefinition&>(field).GetFormulaKind();
  if (!field.GetHoldCount()) return kind == FLFormulaKind::Format;
  return kind == FLFormulaKind::AnonymousNumber || kind == FLFormulaKind::AnonymousTyped ||
         kind == FLFormulaKind::Format;
}

RDFieldManager* fieldManagerOf(const RDReportDefinition* report) {
  return report ? &report->GetFieldManager() : nullptr;
}

}  // namespace

bool IsStoredField(const RDFieldDefinition& field) {
  return field.IsDatabaseField() ? field.IsUsedOrHeld() : !hasEnded(field);
}

RDFieldManager* fieldManagerOf(QMTSLVStream& stream) {
  return fieldManagerOf(definitionOf(stream));
}

RDFieldManager* fieldManagerOf(QMArchive& archive) {
  return fieldManagerOf(definitionOf(archive));
}

// What waits for the last field while the manager's records are read.
struct RDFieldManager::Reading {
  explicit Reading(RDFieldManager& fields) : fields(fields) { fields.reading_ = this; }
  ~Reading() { fields.reading_ = nullptr; }

  RDFieldManager& fields;
  DeferredFieldReferences references;
  std::vector<std::pair<Ref<RDRunningTotalCondition>, StoredReference>> conditions;
};

// ---- Indexes

RDFieldManager::Numbering::Numbering(RDFieldManager& fields) : fields_(fields) {
  if (fields.numberings_++) return;
  for (const std::vector<RDFieldDefinition*>& list : fields.lists_) {
    size_t next = 0;
    for (const RDFieldDefinition* field : list)
      fields.owned_.at(field).number = IsStoredField(*field) && next < kNoIndex ? uint16_t(next++) : kNoIndex;
  }
}

uint16_t RDFieldManager::placeOf(const RDFieldDefinition& field, bool storedOnly) const {
  const auto found = owned_.find(&field);
  if (found == owned_.end()) return kNoIndex;
  const Owned& owned = found->second;
  if (owned.list == FieldKind::None) {
    auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field);
    return formula && formula->IsBuiltIn() ? kBuiltInFormula + uint16_t(formula->GetFormulaKind()) : kNoIndex;
  }
  if (storedOnly && numberings_) return owned.number;
  if (storedOnly && !IsStoredField(field)) return kNoIndex;

  const std::vector<RDFieldDefinition*>& list = GetFields(owned.list);
  const auto own = std::ranges::find(list, &field);
  const ptrdiff_t place =
      storedOnly ? std::count_if(list.begin(), own, [](auto* other) { return IsStoredField(*other); })
                 : own - list.begin();
  return place < (owned.list == FieldKind::Formula ? kBuiltInFormula : kNoIndex) ? uint16_t(place) : kNoIndex;
}

uint16_t RDFieldManager::GetFieldIndex(const RDFieldDefinition* field) const {
  return field ? placeOf(*field, true) : kNoIndex;
}

RDFieldDefinition* RDFieldManager::GetFieldByKindAndIndex(FieldKind kind, uint16_t index) {
  if (kind == FieldKind::Formula) return GetFormulaField(index);
  if (kind == FieldKind::OlapGridSummary) {
    RDFieldDefinition* field = nullptr;
    return GetGridSummaryField(field) ? nullptr : field;
  }
  return size_t(kind) < kFieldKindCount && index < GetFields(kind).size() ? GetFields(kind)[index] : nullptr;
}

// ---- References in records

ErrorCode RDFieldManager::SaveFieldReferenceTSLV(const RDFieldDefinition* field, QMTSLVStream& stream) const {
  if (!field) return writeReference(stream, nullptr, {});
  const std::string name = field->GetFormulaName();
  return writeReference(stream, &name, {field->GetStorageKind(), GetFieldIndex(field)});
}

ErrorCode RDFieldManager::resolve(FieldKind kind, uint16_t index, RDFieldDefinition*& field) {
  field = index == kNoIndex ? nullptr : GetFieldByKindAndIndex(kind, index);
  return field || index == kNoIndex ? 0 : QMSetError(error::unsupportedVersion);
}

ErrorCode RDFieldManager::LoadFieldReferenceTSLV(RDFieldDefinition*& field, QMTSLVStream& stream) {
  field = nullptr;
  StoredReference reference;
  if (auto e = readReference(stream, reference)) return e;
  return resolve(reference.kind, reference.index, field);
}

ErrorCode RDFieldManager::ReadDeferredFieldReferenceTSLV(DeferredFieldReferences& deferred,
                                                         QMTSLVStream& stream, RDFieldDefinition& owner) {
  StoredReference reference;
  if (auto e = readReference(stream, reference)) return e;
  deferred.push_back({&owner, reference.kind, reference.index});
  return 0;
}

ErrorCode RDFieldManager::ResolveDeferredFieldReferences(const DeferredFieldReferences& deferred) {
  for (auto first = deferred.begin(); first != deferred.end();) {
    RDFieldDefinition* owner = first->owner;
    if (!owner) return QMSetError(error::notSupported);
    const auto end = std::find_if(first, deferred.end(), [&](auto& next) { return next.owner != owner; });
    if (auto e = owner->ResolveFieldReferences({first, end})) return e;
    first = end;
  }
  return 0;
}

// ---- References for undo, which are read into the lists as they stand

ErrorCode RDFieldManager::WriteFieldReferenceArchive(const RDFieldDefinition* field,
                                                     QMArchive& archive) const {
  if (auto e = archive.WriteShort(!field)) return badReference(e);
  if (!field) return 0;
  const uint16_t place = placeOf(*field, false);
  if (place == kNoIndex) return badReference();
  if (auto e = archive.WriteBool(int(field->GetStorageKind()))) return badReference(e);
  if (auto e = archive.WriteWord(place)) return badReference(e);
  return 0;
}

ErrorCode RDFieldManager::ReadFieldReferenceArchive(RDFieldDefinition*& field, QMArchive& archive) {
  field = nullptr;
  int16_t none, kind;
  uint16_t place = 0;
  if (auto e = archive.ReadShort(none)) return badReference(e);
  if (none) return 0;
  if (auto e = archive.ReadShort(kind)) return badReference(e);
  if (auto e = archive.ReadWord(place)) return badReference(e);
  field = GetFieldByKindAndIndex(FieldKind(kind), place);
  return field ? 0 : badReference();
}

ErrorCode RDFieldManager::WriteFieldReferenceRaw(const RDFieldDefinition* field, QMFileBase& file) const {
  RawReference raw{1, FieldKind::Database, kNoIndex};
  if (field) raw = {0, field->GetStorageKind(), placeOf(*field, false)};
  if (field && raw.index == kNoIndex) return badReference();
  if (auto e = file.Write(&raw, field ? sizeof raw : sizeof raw.none)) return badReference(e);
  return 0;
}

ErrorCode RDFieldManager::ReadFieldReferenceRaw(RDFieldDefinition*& field, QMFileBase& file) {
  field = nullptr;
  RawReference raw;
  if (auto e = file.ReadAll(&raw.none, sizeof raw.none)) return badReference(e);
  if (raw.none) return 0;
  if (auto e = file.ReadAll(&raw.kind, sizeof raw.kind)) return badReference(e);
  if (auto e = file.ReadAll(&raw.index, sizeof raw.index)) return badReference(e);
  field = GetFieldByKindAndIndex(raw.kind, raw.index);
  return field ? 0 : badReference();
}

// ---- Conditions of running totals

ErrorCode RDFieldManager::SaveConditionTSLV(const RDRunningTotalCondition& condition,
                                            QMTSLVStream& stream) const {
  const VRRunningTotalCondition kind = condition.GetConditionKind();
  if (auto e = stream.WriteBool(kind)) return e;
  if (kind == vrRTEvalOnChangeOfField) return SaveFieldReferenceTSLV(condition.GetConditionField(), stream);
  if (kind == vrRTEvalOnFormula) return SaveFieldReferenceTSLV(condition.GetConditionFormula(), stream);
  return kind == vrRTEvalOnChangeOfGroup ? stream.WriteWord(condition.GetGroupNumber()) : 0;
}

ErrorCode RDFieldManager::setConditionField(RDRunningTotalCondition& condition, FieldKind kind,
                                            uint16_t index) {
  RDFieldDefinition* field = nullptr;
  if (auto e = resolve(kind, index, field)) return e;
  if (condition.GetConditionKind() == vrRTEvalOnChangeOfField) {
    condition.SetConditionField(field);
    return 0;
  }
  if (field && !field->IsFormulaField()) return QMSetError(error::unsupportedVersion);
  condition.SetConditionFormula(static_cast<RDFormulaFieldDefinition*>(field));
  return 0;
}

ErrorCode RDFieldManager::LoadConditionTSLV(Ref<RDRunningTotalCondition>& result, QMTSLVStream& stream) {
  int32_t kind;
  if (auto e = stream.ReadCompactWordValue(kind)) return e;
  auto condition = makeRef<RDRunningTotalCondition>(VRRunningTotalCondition(kind));
  if (kind == vrRTEvalOnChangeOfGroup) {
    uint16_t number;
    if (auto e = stream.ReadWord(number)) return e;
    condition->SetGroupNumber(number);
  } else if (kind == vrRTEvalOnChangeOfField || kind == vrRTEvalOnFormula) {
    StoredReference reference;
    if (auto e = readReference(stream, reference)) return e;
    if (reading_)  // SQL expressions are stored behind the running totals
      reading_->conditions.emplace_back(condition, reference);
    else if (auto e = setConditionField(*condition, reference.kind, reference.index))
      return e;
  }
  result = std::move(condition);
  return 0;
}

// ---- All fields

ErrorCode RDFieldManager::SaveTSLV(QMTSLVStream& stream) {
  const Numbering numbering(*this);
  FieldSink sink(stream, true);
  if (auto e = sink.Begin(kFieldsTag, kRecordVersion, 1)) return e;
  if (auto e = RDFieldManagerInterface::SaveTSLV(stream)) return e;
  for (FieldKind kind : kCubeLists) {
    auto count = int64_t(GetFields(kind).size());
    if (auto e = sink.Count(As::Word, count)) return e;
  }
  if (auto e = sink.End()) return e;

  for (const FieldKindRow& row : kFieldKinds)
    for (size_t i = 0; i < GetFields(row.kind).size(); ++i)
      if (RDFieldDefinition& field = *GetFields(row.kind)[i]; IsStoredField(field))
        if (auto e = field.SaveTSLV(stream)) return e;
  return writeEndMark(stream, kEndTag);
}

ErrorCode RDFieldManager::readFields(QMTSLVStream& stream, const FieldCounts& counts,
                                     DeferredFieldReferences& deferred) {
  for (const FieldKindRow& row : kFieldKinds) {
    for (size_t left = counts[size_t(row.kind)]; left > 0; --left) {
      std::unique_ptr<RDFieldDefinition> field;
      if (auto e = row.load(stream, *this, &deferred, field)) return e;
      if (field->GetStorageKind() != row.kind) return QMSetError(error::notSupported);
      enlist(std::move(field));
    }
  }
  return 0;
}

ErrorCode RDFieldManager::ReadTSLV(QMTSLVStream& stream) {
  if (!std::ranges::all_of(lists_, [](auto& list) { return list.empty(); }))
    return QMSetError(error::notSupported);
  FieldCounts counts{};
  if (auto e = enterRecord(stream, kFieldsTag)) return e;
  if (auto e = ReadTSLVBody(stream, counts)) return e;
  for (FieldKind kind : kCubeLists)
    if (auto e = stream.ReadWord(counts[size_t(kind)])) return e;
  if (auto e = stream.EndReadRecord()) return e;
  uint16_t& gridSummaries = counts[size_t(FieldKind::OlapGridSummary)];
  gridSummaries = gridSummaries != 0;  // it is only a flag

  Reading reading(*this);
  if (auto e = readFields(stream, counts, reading.references)) return e;
  if (auto e = readEndMark(stream, kEndTag)) return e;
  if (auto e = ResolveDeferredFieldReferences(reading.references)) return e;
  for (auto& [condition, reference] : reading.conditions)
    if (auto e = setConditionField(*condition, reference.kind, reference.index)) return e;
  return 0;
}

// Percentages come last: they look for the summaries that they rest on, by their places.
ErrorCode RDFieldManager::FinishLoadingFields() {
  std::vector<FieldReferenceTo<RDSummaryFieldDefinition>> summaries;
  for (bool percentages : {false, true})
    for (size_t i = 0; auto* summary = GetFieldAt<RDSummaryFieldDefinition>(i); ++i)
      if (summary->IsPercentage() == percentages)
        summaries.emplace_back(nullptr, summary, CountedAs::Nothing);
  for (auto& summary : summaries) {
    if (!summary) continue;
    if (!summary->WasOnlyForRuns()) summary->StayUnused();  // All others are used, or stay so.
    if (auto e = summary->ResolveLocation()) return e;
  }
  for (size_t i = 0; auto* total = GetFieldAt<RDRunningTotalFieldDefinition>(i); ++i)
    if (auto e = total->AttachConditions()) return e;
  return 0;
}

bool RDFieldManager::CanSaveInOlderFormat(std::string& message) const {
  for (FieldKind kind : {FieldKind::Summary, FieldKind::Formula})
    for (const RDFieldDefinition* field : GetFields(kind))
      if (!field->CheckOlderFormat(message)) return false;
  return true;
}

// ---- The archive

ErrorCode RDFieldManager::readArchivedField(QMArchive& archive, FieldKind kind) {
  RDFieldDefinition* field = nullptr;
  if (auto e = RDFieldDefinition::ReadArchived(archive, field)) return e;
  if (!field) return 0;
  const auto found = owned_.find(field);
  if (found == owned_.end() || found->second.list != FieldKind::None || field->GetStorageKind() != kind)
    return QMSetError(error::notSupported);
  enlist(found->second);
  return 0;
}

ErrorCode RDFieldManager::readArchivedLists(QMArchive& archive, std::initializer_list<FieldKind> kinds) {
  for (FieldKind kind : kinds) {
    int32_t count = 0;
    if (auto e = archive.ReadLong(count)) return e;
    for (; count > 0; --count)
      if (auto e = readArchivedField(archive, kind)) return e;
  }
  return 0;
}

ErrorCode RDFieldManager::SerializeEx(QMArchive& archive) {
  if (auto e = RDFieldManagerInterface::SerializeEx(archive)) return e;
  uint16_t version;
  if (auto e = archive.ReadVersion({kArchiveVersion, kArchivedWithCubes, kArchivedWithSorting}, &version))
    return e;
  RDReportDefinition* report = nullptr;
  if (auto e = archive.ReadObjectReference(report)) return e;
  if (fieldManagerOf(report) != this) return QMSetError(error::notSupported);  // a report has only one

  using enum FieldKind;
  if (auto e = readArchivedLists(archive, {Database, Formula, SpecialVar, Summary, GroupName, Parameter}))
    return e;
  if (version == kArchivedWithCubes) {
    if (auto e = readArchivedLists(archive, {OlapDimension, OlapGeneration})) return e;
    return readArchivedField(archive, OlapGridSummary);
  }
  if (version == kArchivedWithSorting) {
    int16_t sorted;
    if (auto e = archive.ReadShort(sorted)) return QMSetError(error::parameterFieldNotStored, e);
    sortParameters = sorted;
  }
  return 0;
}

}  // namespace vr
