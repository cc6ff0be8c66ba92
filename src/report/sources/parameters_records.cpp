// The stored forms of the parameters of a run.
#include "database/access/connection_record.h"
#include "database/definition/database_definition.h"
#include "framework/objects/archive.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/objects/object_records.h"
#include "report/sources/parameters.h"
#include "report/sources/prompting_value.h"
#include "report/sources/source_records.h"
#include "values/data_value.h"

namespace vr {
namespace {

// Saves and restores the parameters of a run in two forms: records in a TSLV stream and the
// archive. One set of transfer functions and step lists serves both directions, with the sink
// deciding whether a value is written or read, so the order of the steps is the stored order. A
// set writes its head and then its entries; an entry writes its head, prompting values, optional
// drill-down and alerts. Each level settles its report first, because the fields and values after
// it are resolved through that report. The static readers build a new object and hand it over only
// when all of it was read.
constexpr uint16_t kSetEnd = 60;
constexpr uint16_t kArchivedWithPath = 0x650;  // the first version of archives that have the group's path

// Field references are those of the stream's report.
class StreamReport {
 public:
  // Remembers the stream's former document while putting the given report in its place, so these
  // guards can nest: a set's guard stands while each entry sets its own.
  StreamReport(QMTSLVStream& stream, RDReportDocument* report)
      : stream_(stream), before_(std::exchange(stream.document, report)) {}
  StreamReport(const StreamReport&) = delete;
  // Runs on early error returns too, so the caller gets its stream back with the document it had.
  ~StreamReport() { stream_.document = before_; }

 private:
  QMTSLVStream& stream_;
  QMDocBase* before_;
};

// Stores a report relative to the current document: a flag if it is the same one, else the flag
// and a subdocument number. With the main report current, the main report gives just 1, while
// subreport 3 gives 0 and then 3.
template <class V>
ErrorCode transferReport(FieldSink& sink, V& v) {
  // A sink works either on stream records or on an archive, and the current document comes from
  // whichever it has.
  QMDocBase* document = sink.Records() ? sink.Records()->document : sink.Archive()->GetDocument();
  auto* current = dynamic_cast<RDReportDocument*>(document);
  bool same = v.report == current;
  uint32_t number = v.report ? v.report->GetSubdocumentNumber() : 0;
  if (auto e = TransferValue(sink, same, As::Short)) return e;
  if (!same)
    if (auto e = TransferValue(sink, number, As::DWord)) return e;
  // If there is no current document, the result is null whatever was stored, and the next line
  // turns that into an error.
  if (!sink.IsStoring()) v.report = same || !current ? current : current->FindSubreportById(number);
  // After success the report and its definition are both there. The callers rely on this when they
  // use GetReportDefinition() unchecked.
  return v.report && v.report->GetReportDefinition() ? 0 : QMSetError(error::notSupported);
}

// A number for the report, which is always 0, comes before those of the groups.
ErrorCode transferPath(FieldSink& sink, GroupPath& path) {
  // The count as stored, which may exceed what a GroupPath can hold. It still governs the loop, so
  // that surplus numbers are read and dropped and the next value starts at the right place.
  uint16_t count = path.count;
  if (auto e = TransferValue(sink, count, As::Word)) return e;
  path.count = std::min(count, GroupPath::kMostLevels);
  // Runs count + 1 times: a count of 2 gives 0, entry[0] and entry[1], and a count of 0 still
  // gives one number. The wider type of level lets it pass a count of 65535, where 16 bits would
  // wrap round and never end.
  for (uint32_t level = 0; level <= count; ++level) {
    uint32_t unused = 0;
    if (auto e =
            TransferValue(sink, level && level <= path.count ? path.entry[level - 1] : unused, As::DWord))
      return e;
  }
  return 0;
}

template <class V>
ErrorCode transferPathOf(FieldSink& sink, V& v) {
  return transferPath(sink, v.groupPath);
}

// The field decides how the bytes are laid out, so it must have been transferred before its value.
// Without a field the type is Unknown.
ErrorCode transferValueOf(const FieldReference& field, FieldSink& sink, ValueBytes& value) {
  return DSDataValue::TransferTyped(sink, field ? field->GetValueType() : FieldType::Unknown, value);
}

// The part of an entry that precedes its values. It is filled from the entry for saving, and
// copied back into it after loading.
struct EntryHead {
  RDReportDocument* report = nullptr;
  // Counts only the values that stand directly behind this record; those that wait for a use are
  // counted with the alerts.
  uint16_t values = 0;
  bool hasDrillDown = false;
  GroupPath groupPath;
};
constexpr Step<EntryHead> kEntrySteps[] = {
    call<transferReport<EntryHead>>(),
    field<&EntryHead::values>(As::Word),
    field<&EntryHead::hasDrillDown>(As::Short),
    call<transferPathOf<EntryHead>>(),
};
constexpr RecordForm<EntryHead> kEntryForm{48, kSourceRecordVersion, 4, kEntrySteps};

struct Alerts {
  std::vector<std::string> names;
  // Stays -1 when the record has no flag, which loadAlerts takes as leaving alertAdded_ alone.
  int16_t flag = -1;           // older records lack it
  uint16_t waitingValues = 0;  // that follow, and which other readers pass over
};
constexpr Step<Alerts> kAlertSteps[] = {
    valueList<&Alerts::names, As::Text>(As::Word),
    field<&Alerts::flag>(As::Short, {.group = 1}),
    field<&Alerts::waitingValues>(As::Word, {.group = 2}),
};
constexpr RecordForm<Alerts> kAlertForm{119, kSourceRecordVersion, 4, kAlertSteps};

struct SetHead {
  uint16_t serial = 0;
  RDReportDocument* report = nullptr;
  uint16_t entries = 0, option = 0;
};
constexpr Step<SetHead> kSetSteps[] = {
    field<&SetHead::serial>(As::Word),
    call<transferReport<SetHead>>(),
    field<&SetHead::entries>(As::Word),
    field<&SetHead::option>(As::Short, {.group = 1}),
};
constexpr RecordForm<SetHead> kSetForm{59, kSourceRecordVersion, 1, kSetSteps};
// The archive form takes the first three steps only, so the option is neither written to an
// archive nor read from one.
constexpr RecordForm<SetHead> kSetArchive{0, kArchiveVersion, 0, std::span(kSetSteps).first(3),
                                          kArchiveVersion};

// What comes before an object in an archive.
ErrorCode transferPresence(FieldSink& sink, bool& present) {
  constexpr uint16_t kOnlyKind = 1;
  // The stored flag says that the object is missing, the reverse of the argument. A present object
  // gives 0 and then the kind 1; an absent one gives a single 1 and no kind.
  bool missing = !present;
  uint16_t kind = kOnlyKind;
  if (auto e = TransferValue(sink, missing, As::Short)) return e;
  present = !missing;
  if (missing) return 0;
  if (auto e = TransferValue(sink, kind, As::Word)) return e;
  // Matters for reading: an object of another kind has a layout that the callers cannot read.
  return kind == kOnlyKind ? 0 : QMSetError(error::unsupportedVersion);
}

}  // namespace

// ---- A drill-down

ErrorCode DSDrillDownParameters::transferPlace(FieldSink& sink, DSDrillDownParameters& v) {
  using Self = DSDrillDownParameters;
  static constexpr Step<Self> kSteps[] = {
      field<&Self::groupLevel>(As::Word),
      field<&Self::firstRecord>(As::DWord),
      field<&Self::recordCount>(As::DWord),
      field<&Self::severalValues>(As::Short),
  };
  return TransferFields(sink, v, kSteps);
}

// Each value follows its own field, whose type it needs. The archive has another order, both
// fields before both values, so TransferArchive cannot share this function.
ErrorCode DSDrillDownParameters::transferValues(FieldSink& sink, DSDrillDownParameters& v) {
  if (auto e = transferFieldReference(sink, v.conditionField_)) return e;
  if (auto e = transferValueOf(v.conditionField_, sink, v.conditionValue_)) return e;
  if (auto e = transferFieldReference(sink, v.secondField_)) return e;
  return transferValueOf(v.secondField_, sink, v.secondValue_);
}

ErrorCode DSDrillDownParameters::transfer(FieldSink& sink) {
  using Self = DSDrillDownParameters;
  static constexpr Step<Self> kSteps[] = {
      call<transferPlace>(),
      call<transferValues>(),
      call<transferPathOf<Self>>(),
  };
  // The mark that closes the enclosing entry, the same one that the entry's other records are read
  // with.
  sink.stopTag = kParametersEntryEnd;
  return Transfer(sink, *this, RecordForm<Self>{50, kSourceRecordVersion, 2, kSteps});
}

ErrorCode DSDrillDownParameters::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  return transfer(sink);
}

ErrorCode DSDrillDownParameters::LoadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  return transfer(sink);
}

ErrorCode DSDrillDownParameters::TransferArchive(QMArchive& archive, RDFieldManager& fields) {
  FieldSink sink(archive);
  // Archives write and read field references through the field manager instead of the stream's
  // document. Reading yields a plain pointer, which is then set in the reference.
  const auto transferField = [&](FieldReference& reference) -> ErrorCode {
    if (sink.IsStoring()) return fields.WriteFieldReferenceArchive(reference.get(), archive);
    RDFieldDefinition* field = nullptr;
    if (auto e = fields.ReadFieldReferenceArchive(field, archive)) return e;
    reference.Set(field);
    return 0;
  };
  const auto transferAll = [&]() -> ErrorCode {
    if (auto e = sink.Begin(0, kArchivedWithPath, 0, kArchiveVersion)) return e;
    if (auto e = transferPlace(sink, *this)) return e;
    if (auto e = transferField(conditionField_)) return e;
    if (auto e = transferField(secondField_)) return e;
    if (auto e = transferValueOf(conditionField_, sink, conditionValue_)) return e;
    if (auto e = transferValueOf(secondField_, sink, secondValue_)) return e;
    // The version comes from Begin. Older archives end before the path, so groupPath keeps what it
    // had.
    return sink.version < kArchivedWithPath ? 0 : transferPath(sink, groupPath);
  };
  return withCause(error::drillDownParametersFailed, transferAll());
}

// ---- One report's

ErrorCode DSDataSourceParameters::SaveTSLV(QMTSLVStream& stream) {
  // Values without a field are not saved at all. Of five values, one without a field and one
  // waiting, three are counted in the head and one with the alerts.
  std::vector<DSPromptingVarValue*> used, waiting;
  for (auto& value : values_)
    if (value->GetField()) (value->waitsForUse ? waiting : used).push_back(value.get());
  const auto saveAll = [&](const std::vector<DSPromptingVarValue*>& values) -> ErrorCode {
    for (DSPromptingVarValue* value : values)
      if (auto e = value->SaveTSLV(stream)) return e;
    return 0;
  };
  EntryHead head{report_, uint16_t(used.size()), bool(drillDown_), path_};
  if (auto e = writeRecord(stream, head, kEntryForm)) return e;
  // Only after the head is written, because the head names the report relative to the outer
  // document. Switched earlier, every entry would look like the current report and lose its
  // subdocument number.
  const StreamReport own(stream, report_);
  if (auto e = saveAll(used)) return e;
  if (drillDown_)
    if (auto e = drillDown_->SaveTSLV(stream)) return e;
  Alerts alerts{.flag = alertAdded_, .waitingValues = uint16_t(waiting.size())};
  for (const Ref<RDReportAlert>& alert : alerts_) alerts.names.push_back(alert->GetName());
  if (auto e = writeRecord(stream, alerts, kAlertForm)) return e;
  if (auto e = saveAll(waiting)) return e;
  return writeMark(stream, kParametersEntryEnd);
}

// Whether a value waits is told by where it stands in the stream, hence the flag from the caller.
ErrorCode DSDataSourceParameters::loadValues(QMTSLVStream& stream, uint16_t count, bool wait) {
  for (; count > 0; --count) {
    auto value = std::make_unique<DSPromptingVarValue>();
    if (auto e = value->LoadTSLV(stream)) return e;
    value->waitsForUse = wait;
    SetValue(std::move(value));
  }
  return 0;
}

// The values that wait for a use stand behind the alerts.
ErrorCode DSDataSourceParameters::loadAlerts(QMTSLVStream& stream) {
  Alerts alerts;
  // An entry without this record is valid: it has no alerts and no waiting values. The search ends
  // at the entry's end mark.
  if (auto e = readRecord(stream, alerts, kAlertForm, kParametersEntryEnd))
    return e == error::recordNotFound ? 0 : e;
  // Alerts are stored by name, and a name that the report no longer knows is passed over without
  // an error.
  for (const std::string& name : alerts.names)
    if (RDReportAlert* alert = report_->GetReportDefinition()->FindReportAlert(name)) AddAlert(*alert);
  // Stands after the loop so that a stored flag has the last word over adding the alerts.
  if (alerts.flag >= 0) alertAdded_ = alerts.flag;
  return loadValues(stream, alerts.waitingValues, /*wait=*/true);
}

// Must follow the order of SaveTSLV step by step. As there, the head is read under the outer
// document and all the rest under the entry's own report.
ErrorCode DSDataSourceParameters::loadTSLV(QMTSLVStream& stream) {
  EntryHead head;
  if (auto e = readRecord(stream, head, kEntryForm, kParametersEntryEnd)) return e;
  report_ = head.report;
  path_ = head.groupPath;
  const StreamReport own(stream, report_);
  if (auto e = loadValues(stream, head.values, /*wait=*/false)) return e;
  if (head.hasDrillDown) {
    drillDown_ = std::make_unique<DSDrillDownParameters>();
    if (auto e = drillDown_->LoadTSLV(stream)) return e;
  }
  if (auto e = loadAlerts(stream)) return e;
  return readMark(stream, kParametersEntryEnd, kParametersEntryEnd);
}

// On failure the result stays null and the partly read object is destroyed.
ErrorCode DSDataSourceParameters::CreateFromTSLV(QMTSLVStream& stream,
                                                 std::unique_ptr<DSDataSourceParameters>& result) {
  result = nullptr;
  auto read = std::make_unique<DSDataSourceParameters>();
  if (auto e = read->loadTSLV(stream)) return e;
  result = std::move(read);
  return 0;
}

ErrorCode DSDataSourceParameters::transferArchivedValues(FieldSink& sink) {
  const RDFieldManager& fields = report_->GetReportDefinition()->GetFieldManager();
  // The list keeps a place for each value, even for those not written: three values of which one
  // waits give a count of 3 and one place marked missing.
  return TransferList(sink, values_, As::Word, [&](std::unique_ptr<DSPromptingVarValue>& value) -> ErrorCode {
    bool present = value && value->GetField() && !value->waitsForUse;
    // Also leaves with success when the value is absent, since e is 0 then.
    if (auto e = transferPresence(sink, present); e || !present) return e;
    if (!value) value = std::make_unique<DSPromptingVarValue>();
    return value->TransferArchive(*sink.Archive(), fields);
  });
}

// Reports whose stored procedures kept their values themselves have none for them in their parameters.
void DSDataSourceParameters::takeOldDatabaseValues() {
  const RDReportDefinition& definition = *report_->GetReportDefinition();
  // Only this state of the database definition tells that the values must be fetched from the
  // parameters themselves.
  if (definition.GetDatabaseDefinition().GetState() != DBChangeKind::OldParametersRead) return;
  // The loop ends at the first index for which the manager gives no field.
  for (size_t i = 0; auto* parameter = definition.GetFieldManager().GetParameterField(i); ++i) {
    if (!parameter->IsFromDatabase()) continue;
    auto value = std::make_unique<DSPromptingVarValue>(parameter);
    value->TakeDatabaseValues();
    SetValue(std::move(value));
  }
}

ErrorCode DSDataSourceParameters::transferArchive(FieldSink& sink) {
  // Only the report of this head is used here; the archive has the other parts in forms of their
  // own.
  EntryHead head{report_};
  if (auto e = sink.Begin(0, kArchivedWithPath, 0, kArchiveVersion)) return e;
  if (auto e = transferReport(sink, head)) return e;
  report_ = head.report;
  bool hasDrillDown = bool(drillDown_);
  if (auto e = transferPresence(sink, hasDrillDown)) return e;
  if (hasDrillDown) {
    if (!drillDown_) drillDown_ = std::make_unique<DSDrillDownParameters>();
    if (auto e =
            drillDown_->TransferArchive(*sink.Archive(), report_->GetReportDefinition()->GetFieldManager()))
      return e;
  }
  // Kept from the Begin above, so that the test after the values does not depend on what the sink
  // holds by then.
  const uint16_t version = sink.version;
  if (auto e = transferArchivedValues(sink)) return e;
  if (version >= kArchivedWithPath)
    if (auto e = transferPath(sink, path_)) return e;
  if (sink.IsStoring()) return 0;
  // Removes the places that were marked missing, which is needed before other code goes through
  // the values. Saving has returned already and so never alters the list.
  std::erase_if(values_, [](auto& value) { return !value || !value->GetField(); });
  takeOldDatabaseValues();
  return 0;
}

ErrorCode DSDataSourceParameters::SerializeEx(QMArchive& archive) {
  FieldSink sink(archive);
  return withCause(error::dataSourceParametersFailed, guarded([&] { return transferArchive(sink); }));
}

ErrorCode DSDataSourceParameters::ReadFromArchive(QMArchive& archive,
                                                  std::unique_ptr<DSDataSourceParameters>& result) {
  result = nullptr;
  FieldSink sink(archive);
  bool present = false;
  if (auto e = transferPresence(sink, present)) return QMSetError(error::dataSourceParametersFailed, e);
  // An absent object is no error: the caller gets success with a null result and has to test for
  // it.
  if (!present) return 0;
  auto read = std::make_unique<DSDataSourceParameters>();
  if (auto e = read->SerializeEx(archive)) return e;
  result = std::move(read);
  return 0;
}

// ---- The parameters of a tree

// New sets get higher serials than any that was read. Other threads may make sets meanwhile.
void DSReportParameters::takeSerial(uint16_t stored) {
  serial_ = stored;
  // Raises nextSerial_ only if it is not above the serial already. With 7 stored and 5 next, it
  // becomes 8. If another thread has made it 9 meanwhile, the exchange fails, next is reloaded as
  // 9 and the loop ends.
  for (uint16_t next = nextSerial_;
       next <= serial_ && !nextSerial_.compare_exchange_weak(next, uint16_t(serial_ + 1));)
    continue;
}

ErrorCode DSReportParameters::SaveTSLV(QMTSLVStream& stream) {
  SetHead head{serial_, report_, uint16_t(entries_.size()), optionWord};
  if (auto e = writeRecord(stream, head, kSetForm)) return QMSetError(error::reportParametersFailed, e);
  // Entries name their reports relative to the set's report, so it has to be current before the
  // first one is written, and likewise in loadTSLV.
  const StreamReport own(stream, report_);
  for (auto& entry : entries_)
    if (auto e = entry->SaveTSLV(stream)) return QMSetError(error::dataSourceParametersFailed, e);
  if (auto e = writeMark(stream, kSetEnd)) return QMSetError(error::reportParametersFailed, e);
  return 0;
}

ErrorCode DSReportParameters::loadTSLV(QMTSLVStream& stream) {
  SetHead head;
  if (auto e = readRecord(stream, head, kSetForm, kSetEnd))
    return QMSetError(error::reportParametersFailed, e);
  takeSerial(head.serial);
  report_ = head.report;
  optionWord = head.option;

  const StreamReport own(stream, report_);
  // Counts by the entries themselves, which relies on a set that is still empty, as CreateFromTSLV
  // provides.
  while (entries_.size() < head.entries) {
    std::unique_ptr<DSDataSourceParameters> entry;
    if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, entry))
      return QMSetError(error::dataSourceParametersFailed, e);
    entries_.push_back(std::move(entry));
  }
  // Needs all entries, since an alert in any of them marks the main report's entry. This overrides
  // the flag that the entry was stored with.
  if (DSDataSourceParameters* main = Find(*report_); main && !report_->IsSubreport() && AnyHasAlerts())
    main->alertAdded_ = true;
  if (auto e = readMark(stream, kSetEnd, kSetEnd)) return QMSetError(error::reportParametersFailed, e);
  return 0;
}

ErrorCode DSReportParameters::CreateFromTSLV(QMTSLVStream& stream, Ref<DSReportParameters>& result) {
  result = nullptr;
  auto read = makeRef<DSReportParameters>();
  if (auto e = read->loadTSLV(stream)) return e;
  result = std::move(read);
  return 0;
}

ErrorCode DSReportParameters::SerializeEx(QMArchive& archive) {
  FieldSink sink(archive);
  SetHead head{serial_, report_, uint16_t(entries_.size())};
  if (auto e = Transfer(sink, head, kSetArchive)) return QMSetError(error::reportParametersFailed, e);
  if (sink.IsStoring()) {
    // Entries are always written as present, and the presence stands before SerializeEx because
    // DSDataSourceParameters::ReadFromArchive takes it first.
    bool present = true;
    for (auto& entry : entries_) {
      if (auto e = transferPresence(sink, present)) return QMSetError(error::dataSourceParametersFailed, e);
      if (auto e = entry->SerializeEx(archive)) return e;
    }
    return 0;
  }
  takeSerial(head.serial);
  report_ = head.report;
  for (; head.entries > 0; --head.entries) {
    std::unique_ptr<DSDataSourceParameters> entry;
    if (auto e = DSDataSourceParameters::ReadFromArchive(archive, entry)) return e;
    // Entries marked missing are skipped, so the set may end up with fewer than the head
    // announced.
    if (entry) entries_.push_back(std::move(entry));
  }
  return 0;
}

ErrorCode DSReportParameters::ReadFromArchive(QMArchive& archive, Ref<DSReportParameters>& result) {
  result = nullptr;
  FieldSink sink(archive);
  bool present = false;
  if (auto e = transferPresence(sink, present)) return QMSetError(error::reportParametersFailed, e);
  // As with single entries, a missing set is a success with a null result.
  if (!present) return 0;
  auto read = makeRef<DSReportParameters>();
  if (auto e = read->SerializeEx(archive)) return e;
  result = std::move(read);
  return 0;
}

}  // namespace vr
