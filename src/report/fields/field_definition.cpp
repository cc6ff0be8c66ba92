// A descriptor tells other programs of a field. Kinds without a tag write only the first five values.
//
//   6xx { formula name, short name, value type, length, column heading, what its kind adds, flags }
#include "report/fields/field_definition.h"

#include <algorithm>

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"
#include "report/needs/automation.h"

namespace vr {
namespace {

constexpr uint16_t kFieldTag = 113;
constexpr uint16_t kDescriptorVersion = 0x550;
constexpr uint8_t kDescribedAsUsed = 0x01;

// An archive does not say whether an object is new or came before. Only a new one passes through Serialize.
thread_local const RDFieldDefinition* lastSerialized = nullptr;

// A zero character means that the kind has no prefix; callers use it as a test.
char prefixOf(const RDFieldDefinition& field) {
  const FieldKindRow* row = fieldKindRow(field.GetStorageKind());
  return row ? row->prefix : '\0';
}

// What the database says of a column, if that is short enough to stand above it. A longer text explains the
// column, and twenty such headings side by side leave no room for records on a page.
std::string headingInDatabase(const RDFieldDefinition& field) {
  constexpr int32_t kMostCharacters = 40;
  std::string description = field.GetDatabaseDescription();
  // A description of 40 characters is kept, one of 41 becomes empty, and callers take empty to
  // mean that there is none.
  if (QMString::GetLength(description) > kMostCharacters) description.clear();
  return description;
}

}  // namespace

RDFieldDefinition::~RDFieldDefinition() {
  // This must come before the notice: dependents may let go of the field in answer, and
  // sendUseNotice and removeFromOwner must find ending_ set by then. References that remain
  // afterwards are unlinked one by one, each taking itself off the list.
  beginEnding();
  NotifyDependents(HintDeleted);
  while (references_) references_->unlink();
}

RDFieldManager* RDFieldDefinition::GetFieldManager() const {
  // Null also when the owner is some other kind of manager.
  return dynamic_cast<RDFieldManager*>(owner_);
}

RDReportDefinition* RDFieldDefinition::GetReportDefinition() const {
  return owner_ ? owner_->GetReportDefinition() : nullptr;
}

QMDocBase* RDFieldDefinition::GetDocument() const {
  const RDReportDefinition* report = GetReportDefinition();
  return report ? report->GetDocument() : nullptr;
}

Kept<QMProxy> RDFieldDefinition::CreateProxy() {
  return createAutomationProxy(*this);
}

bool RDFieldDefinition::ownerIsBusy() const {
  return owner_ && owner_->IsBusy();
}

void RDFieldDefinition::reportError(ErrorCode code) const {
  // An error of a field that belongs to no report is dropped.
  if (RDReportDefinition* report = GetReportDefinition()) report->ReportError(code);
}

// ---- The values

void RDFieldDefinition::NotifyTypeChange(FieldType oldType, uint32_t oldLength) {
  // Call this after the new values are set. If both changed, only the type is announced. A text
  // going from length 10 to 20 sends the length hint with 10, the old value.
  if (type_ != oldType)
    NotifyDependents(HintValueTypeChanged, intptr_t(oldType));
  else if (length_ != oldLength)
    NotifyDependents(HintValueLengthChanged, oldLength);
}

void RDFieldDefinition::announceValueType(FieldType oldType) {
  if (type_ == oldType) return;
  // A dependent may delete the field while it answers the first notice. The destructor then clears
  // this reference, and the second notice is left out.
  const FieldReference self(nullptr, this, CountedAs::Nothing);
  NotifyDependents(HintValueTypeChanged, intptr_t(oldType));
  if (self) NotifyDependents(HintNameChanged);
}

// ---- Counts

void RDFieldDefinition::AddUse() {
  // Only the step from 0 to 1 is announced; further uses just count.
  if (++uses_ == 1) sendUseNotice();
}

void RDFieldDefinition::ReleaseUse() {
  // With two uses, the first release is silent, the second sends the notice, and a third changes
  // nothing, as the count never goes below 0.
  if (uses_ > 0 && --uses_ == 0) sendUseNotice();
}

void RDFieldDefinition::AddHold() {
  ++holds_;
}

void RDFieldDefinition::ReleaseHold() {
  if (holds_ > 0) --holds_;
}

void RDFieldDefinition::sendUseNotice() {
  if (ending_ || !owner_ || !owner_->IsReportManager() || !SendsUseNotices()) return;
  FieldDefinitionNotice notice(*this);
  // Callers change the count before they come here, so IsUsed already gives the new state.
  if (RDReportDefinition* report = GetReportDefinition())
    report->Notify(IsUsed() ? ChangeFieldUsed : ChangeFieldUnused, &notice);
}

void RDFieldDefinition::removeFromOwner() {
  if (owner_ && !ending_ && !owner_->IsBusy()) owner_->RemoveField(*this);
}

// ---- Names

void RDFieldDefinition::SetName(std::string name) {
  if (name == name_) return;
  name_ = std::move(name);
  // The new name is stored first, so that the owner finds it in the field when it updates its own
  // records. Kinds without a prefix send no name hint from here.
  if (owner_) owner_->OnFieldRenamed(*this);
  if (prefixOf(*this)) NotifyDependents(HintNameChanged);
}

std::string RDFieldDefinition::GetFormulaName() const {
  // The qualified call bypasses overrides of GetShortName, so a kind that shortens its name for
  // display keeps the full one in formulas.
  return RDFieldDefinition::GetShortName();
}

std::string RDFieldDefinition::GetShortName() const {
  const char prefix = prefixOf(*this);
  return prefix ? prefix + name_ : name_;
}

std::string RDFieldDefinition::GetFormulaReference() const {
  const std::string name = GetFormulaName();
  // A field named Total gives {Total}; an empty name gives an empty text and not a pair of braces.
  return name.empty() ? name : '{' + name + '}';
}

FieldType RDFieldDefinition::GetNameAndValueType(std::string& name) const {
  name = GetDescriptiveName();
  return GetValueType();
}

std::string RDFieldDefinition::GetColumnHeading() const {
  if (!heading_.empty()) return heading_;
  if (std::string inDatabase = headingInDatabase(*this); !inDatabase.empty()) return inDatabase;
  // A prefix is left out of the heading. Kinds without one go through GetShortName, which they may
  // override.
  return prefixOf(*this) ? name_ : GetShortName();
}

// The default is not stored, so that the heading follows it.
void RDFieldDefinition::SetColumnHeading(std::string heading) {
  const std::string inDatabase = headingInDatabase(*this);
  // If the field is named City and the database describes it as Home town, the heading Home town
  // is stored as empty, but City is kept, since it differs from the default.
  if (heading == (inDatabase.empty() ? name_ : inDatabase)) heading.clear();
  heading_ = std::move(heading);
}

// ---- What it rests on

void RDFieldDefinition::EnumerateFields(FieldCollector& fields, FieldWalk walk) {
  // A field adds only itself here. A walk for print time takes just the formulas that are
  // evaluated while records are printed.
  if (!walk.printTimeOnly || (IsFormulaField() && IsEvaluatedWhilePrintingRecords())) fields.Add(this);
}

bool RDFieldDefinition::IsInList(std::span<RDFieldDefinition* const> fields) const {
  return std::ranges::find(fields, this) != fields.end();
}

// ---- Stored forms

ErrorCode RDFieldDefinition::SaveTSLV(QMTSLVStream& stream) {
  FieldRecordSink sink(stream, true, *this);
  return transferRecord(sink);
}

ErrorCode RDFieldDefinition::ReadTSLV(QMTSLVStream& stream, DeferredFieldReferences* deferred) {
  FieldRecordSink sink(stream, false, *this);
  if (auto e = transferRecord(sink)) return e;
  // References to other fields are settled only when the whole record is in, including what
  // derived classes add to it.
  return sink.Resolve(deferred);
}

ErrorCode RDFieldDefinition::transferRecord(FieldRecordSink& sink) {
  // Derived classes nest this record inside their own, so a change to its layout reaches the
  // records of all of them.
  return sink.Record(kFieldTag, 2, [&] {
    if (auto e = transferNameAndType(sink)) return e;
    return transferHeading(sink);
  });
}

ErrorCode RDFieldDefinition::transferNameAndType(FieldSink& sink) {
  // Records and archives both use these steps, so their order is part of two stored forms.
  static constexpr Step<RDFieldDefinition> kSteps[] = {
      field<&RDFieldDefinition::name_>(As::Text),
      field<&RDFieldDefinition::type_>(As::Compact),
      field<&RDFieldDefinition::length_>(As::Word),
  };
  return TransferFields(sink, *this, kSteps);
}

ErrorCode RDFieldDefinition::transferHeading(FieldSink& sink) {
  if (auto e = sink.Text(heading_)) return e;
  // A stored heading that equals the name is taken for the default. This needs the name to have
  // been read already.
  if (!sink.IsStoring() && heading_ == name_) heading_.clear();
  return 0;
}

ErrorCode RDFieldDefinition::SaveDescriptorTSLV(QMTSLVStream& stream) const {
  const FieldKindRow* row = fieldKindRow(GetStorageKind());
  const uint16_t tag = row ? row->descriptor : 0;
  // Without a tag no record is opened, so the function must return before the flags and EndRecord.
  if (tag)
    if (auto e = stream.BeginRecord(tag, kDescriptorVersion, 2)) return e;
  if (auto e = stream.WriteStringInCharset(GetFormulaName())) return e;
  if (auto e = stream.WriteStringInCharset(GetShortName())) return e;
  if (auto e = stream.WriteBool(int(GetValueType()))) return e;  // WriteBool also serves enumerations.
  if (auto e = stream.WriteCompactWord(length_)) return e;
  if (auto e = stream.WriteStringInCharset(GetColumnHeading())) return e;
  if (!tag) return 0;
  uint8_t flags = IsUsed() ? kDescribedAsUsed : 0;
  // The kind may add its own bits to the flags, which is why they are written after its values.
  if (auto e = describeKind(stream, flags)) return e;
  if (auto e = stream.WriteByte(flags)) return e;
  return stream.EndRecord();
}

ErrorCode RDFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  return archive.WriteShort(int16_t(GetStorageKind()));
}

ErrorCode RDFieldDefinition::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  if (auto e = archive.ReadVersion({kFieldArchiveVersion})) return e;
  FieldSink sink(archive);
  if (auto e = transferNameAndType(sink)) return e;
  RDFieldManagerBase* owner = nullptr;
  if (auto e = archive.ReadObjectReference(owner)) return e;
  // The owner is read from the archive even if the field has one, to keep the place in the
  // archive. An owner already set wins, then the archived one, then the archive's manager.
  if (!owner_) owner_ = owner ? owner : fieldManagerOf(archive);
  // The heading follows the owner here, but follows the length directly in a record; hence the two
  // separate transfer functions.
  return transferHeading(sink);
}

void RDFieldDefinition::Serialize(CArchive& archive) {
  QMObjectWithProxy::Serialize(archive);
  // Set after the base is done, so that any fields read within this one do not remain the last.
  lastSerialized = this;
}

ErrorCode RDFieldDefinition::ReadArchived(QMArchive& archive, RDFieldDefinition*& field) {
  field = nullptr;
  return guarded([&]() -> ErrorCode {
    // Cleared first, or a field that an earlier call read could be taken for new when the archive
    // refers to it again.
    lastSerialized = nullptr;
    auto* read = archive.CArchive::ReadObject<RDFieldDefinition>();
    if (read && read == lastSerialized) {
      // A new field has no owner yet, so it is held here and deleted if there is no manager to
      // adopt it. A repeated one skips this, as it was dealt with when it first came.
      std::unique_ptr<RDFieldDefinition> made(read);
      RDFieldManager* manager = read->GetFieldManager();
      if (!manager) return QMSetError(error::notSupported);
      manager->AdoptUnlisted(std::move(made));
    }
    field = read;
    return 0;
  });
}

void appendOlderFormatReason(std::string& message, ErrorCode reason) {
  if (!message.empty()) message += ": ";
  message += resourceText(reason.value);
  // Called for its effect on the error record; the code it returns is not needed.
  static_cast<void>(QMSetError(reason));
}

}  // namespace vr
