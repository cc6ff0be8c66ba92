#include "report/sources/parameters.h"

#include <atomic>

#include "framework/base/text.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_tree.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_manager.h"
#include "report/objects/object_records.h"
#include "report/objects/subreport_links.h"
#include "report/sources/source_records.h"
#include "values/data_value.h"

namespace vr {
namespace {

constexpr uint16_t kEntryEnd = 51, kSetEnd = 60;

std::atomic<uint16_t> nextSerial = 0;

// Field references are those of the stream's report.
class StreamReport {
 public:
  StreamReport(QMTSLVStream& stream, RDReportDocument* report)
      : stream_(stream), before_(std::exchange(stream.document, report)) {}
  StreamReport(const StreamReport&) = delete;
  ~StreamReport() { stream_.document = before_; }

 private:
  QMTSLVStream& stream_;
  QMDocBase* before_;
};

template <class V>
ErrorCode transferReport(FieldSink& sink, V& v) {
  auto* current = dynamic_cast<RDReportDocument*>(sink.Records()->document);
  bool same = v.report == current;
  uint32_t number = v.report ? v.report->GetSubdocumentNumber() : 0;
  if (auto e = TransferValue(sink, same, As::Short)) return e;
  if (!same)
    if (auto e = TransferValue(sink, number, As::DWord)) return e;
  if (!sink.IsStoring()) v.report = same || !current ? current : current->FindSubreportById(number);
  return v.report && v.report->GetReportDefinition() ? 0 : QMSetError(error::notSupported);
}

template <class V>
ErrorCode transferPath(FieldSink& sink, V& v) {
  GroupPath& path = v.groupPath;
  uint16_t count = path.count;
  if (auto e = TransferValue(sink, count, As::Word)) return e;
  path.count = std::min(count, GroupPath::kMostLevels);
  for (uint32_t level = 0; level <= count; ++level) {
    uint32_t unused = 0;
    if (auto e =
            TransferValue(sink, level && level <= path.count ? path.entry[level - 1] : unused, As::DWord))
      return e;
  }
  return 0;
}

ErrorCode transferFieldAndValue(FieldSink& sink, FieldReference& field, ValueBytes& value) {
  if (auto e = transferFieldReference(sink, field)) return e;
  const FieldType type = field ? field->GetValueType() : FieldType::Unknown;
  return sink.IsStoring() ? DSDataValue::WriteTyped(type, value.data(), *sink.Records())
                          : DSDataValue::ReadTyped(type, value, *sink.Records());
}

struct EntryHead {
  RDReportDocument* report = nullptr;
  uint16_t values = 0;
  bool hasDrillDown = false;
  GroupPath groupPath;
};
constexpr Step<EntryHead> kEntrySteps[] = {
    call<transferReport<EntryHead>>(),
    field<&EntryHead::values>(As::Word),
    field<&EntryHead::hasDrillDown>(As::Short),
    call<transferPath<EntryHead>>(),
};
constexpr RecordForm<EntryHead> kEntryForm{48, kSourceRecordVersion, 4, kEntrySteps};

struct Alerts {
  std::vector<std::string> names;
  int16_t flag = -1;  // older records lack it
};
constexpr Step<Alerts> kAlertSteps[] = {
    valueList<&Alerts::names, As::Text>(As::Word),
    field<&Alerts::flag>(As::Short, {.group = 1}),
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

}  // namespace

// ---- A drill-down

DSDrillDownParameters::DSDrillDownParameters(const DSDrillDownParameters& other)
    : groupLevel(other.groupLevel),
      firstRecord(other.firstRecord),
      recordCount(other.recordCount),
      severalValues(other.severalValues),
      groupPath(other.groupPath),
      conditionField_(this, other.GetConditionField(), CountedAs::Hold),
      secondField_(this, other.GetSecondField(), CountedAs::Hold),
      conditionValue_(other.conditionValue_),
      secondValue_(other.secondValue_) {}

void DSDrillDownParameters::SetCondition(RDFieldDefinition* field, const void* bytes) {
  conditionValue_ = field ? DSFieldDataValue::CopyBytes(bytes, *field) : ValueBytes();
  conditionField_.Set(field);
}

void DSDrillDownParameters::SetSecond(RDFieldDefinition* field, const void* bytes) {
  secondValue_ = field ? DSFieldDataValue::CopyBytes(bytes, *field) : ValueBytes();
  secondField_.Set(field);
}

bool DSDrillDownParameters::IsEqual(const QMObject* object) const {
  auto* other = dynamic_cast<const DSDrillDownParameters*>(object);
  return other && other->groupPath == groupPath;
}

bool DSDrillDownParameters::IsSamePath(const DSDrillDownParameters& other) const {
  return groupLevel == other.groupLevel && recordCount == other.recordCount &&
         firstRecord == other.firstRecord && severalValues == other.severalValues && IsEqual(&other);
}

void DSDrillDownParameters::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted && hint != HintValueTypeChanged) return;
  if (conditionField_.Is(source)) conditionValue_ = {};
  if (secondField_.Is(source)) secondValue_ = {};
  firstRecord = -1;
  recordCount = 0;
}

ErrorCode DSDrillDownParameters::transferValues(FieldSink& sink, DSDrillDownParameters& v) {
  if (auto e = transferFieldAndValue(sink, v.conditionField_, v.conditionValue_)) return e;
  return transferFieldAndValue(sink, v.secondField_, v.secondValue_);
}

ErrorCode DSDrillDownParameters::transfer(FieldSink& sink) {
  using Self = DSDrillDownParameters;
  static constexpr Step<Self> kSteps[] = {
      field<&Self::groupLevel>(As::Word),
      field<&Self::firstRecord>(As::DWord),
      field<&Self::recordCount>(As::DWord),
      field<&Self::severalValues>(As::Short),
      call<transferValues>(),
      call<transferPath<Self>>(),
  };
  sink.stopTag = kEntryEnd;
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

// ---- One report's

DSDataSourceParameters::DSDataSourceParameters(RDReportDocument* report,
                                               std::unique_ptr<DSDrillDownParameters> drillDown)
    : report_(report) {
  SetDrillDownParameters(std::move(drillDown));
}

DSDataSourceParameters::DSDataSourceParameters(const DSDataSourceParameters& other)
    : report_(other.report_),
      drillDown_(other.drillDown_ ? std::make_unique<DSDrillDownParameters>(*other.drillDown_) : nullptr),
      path_(other.path_),
      alerts_(other.alerts_),
      alertAdded_(other.alertAdded_) {}

DSDataSourceParameters::~DSDataSourceParameters() = default;

void DSDataSourceParameters::SetDrillDownParameters(std::unique_ptr<DSDrillDownParameters> drillDown) {
  drillDown_ = std::move(drillDown);
  path_ = drillDown_ ? drillDown_->groupPath : GroupPath();
}

RDReportAlert* DSDataSourceParameters::FindAlert(std::string_view name) const {
  for (const Ref<RDReportAlert>& alert : alerts_)
    if (QMStrCmpI(alert->GetName(), name) == 0) return alert.get();
  return nullptr;
}

void DSDataSourceParameters::AddAlert(RDReportAlert& alert) {
  if (!FindAlert(alert.GetName())) alerts_.emplace_back(&alert);
  alertAdded_ = true;
}

void DSDataSourceParameters::ReleaseAlerts() {
  alerts_.clear();
  alertAdded_ = false;
}

// Parameters that the main report fills through links need no values.
bool DSDataSourceParameters::needsValues(bool useSubreportLinks) const {
  const RDReportDefinition* definition = report_ ? report_->GetReportDefinition() : nullptr;
  if (!definition) return false;
  const RDReportDefinition* parent = useSubreportLinks ? definition->GetParentDefinition() : nullptr;
  const RDSubreportPromptingVarLinkObject* links = parent ? parent->FindSubreportLinks(*report_) : nullptr;
  return definition->GetFieldManager().GetParameterFieldCount(true) !=
         size_t(links ? links->GetLinks().GetSize() : 0);
}

ErrorCode DSDataSourceParameters::Merge(ParameterMerging how, const DSReportParameters* earlier) {
  return needsValues(how.useSubreportLinks) ? mergeValues(how.valueRequired, how.useSubreportLinks, earlier)
                                            : 0;
}

bool DSDataSourceParameters::AreValuesComplete(bool, bool useSubreportLinks) const {
  return !needsValues(useSubreportLinks);
}

bool DSDataSourceParameters::IsEqual(const QMObject* object) const {
  auto* other = dynamic_cast<const DSDataSourceParameters*>(object);
  return other && IsEqual(*other, {});
}

bool DSDataSourceParameters::IsEqual(const DSDataSourceParameters& other, ParameterComparing how) const {
  if (&other == this) return true;
  if (other.report_ != report_) return false;

  const DSDrillDownParameters* wanted = how.noDrillDownExpected ? nullptr : drillDown_.get();
  if (bool(wanted) != bool(other.drillDown_)) return false;
  if (wanted &&
      !(path_.count ? wanted->IsEqual(other.drillDown_.get()) : wanted->IsSamePath(*other.drillDown_)))
    return false;

  if (how.noAlertsExpected) return !other.HasAlerts();
  return alertAdded_ == other.alertAdded_ && alerts_.size() == other.alerts_.size() &&
         std::ranges::all_of(other.alerts_, [&](auto& alert) { return FindAlert(alert->GetName()); });
}

ErrorCode DSDataSourceParameters::SaveTSLV(QMTSLVStream& stream) {
  EntryHead head{report_, 0, bool(drillDown_), path_};
  if (auto e = writeRecord(stream, head, kEntryForm)) return e;
  const StreamReport own(stream, report_);
  if (drillDown_)
    if (auto e = drillDown_->SaveTSLV(stream)) return e;
  Alerts alerts{.flag = alertAdded_};
  for (const Ref<RDReportAlert>& alert : alerts_) alerts.names.push_back(alert->GetName());
  if (auto e = writeRecord(stream, alerts, kAlertForm)) return e;
  return writeMark(stream, kEntryEnd);
}

ErrorCode DSDataSourceParameters::loadAlerts(QMTSLVStream& stream) {
  Alerts alerts;
  if (auto e = readRecord(stream, alerts, kAlertForm, kEntryEnd)) return e == error::recordNotFound ? 0 : e;
  for (const std::string& name : alerts.names)
    if (RDReportAlert* alert = report_->GetReportDefinition()->FindReportAlert(name)) AddAlert(*alert);
  if (alerts.flag >= 0) alertAdded_ = alerts.flag;
  return 0;
}

ErrorCode DSDataSourceParameters::loadTSLV(QMTSLVStream& stream) {
  EntryHead head;
  if (auto e = readRecord(stream, head, kEntryForm, kEntryEnd)) return e;
  report_ = head.report;
  path_ = head.groupPath;
  const StreamReport own(stream, report_);
  if (head.values)
    if (auto e = loadValues(stream, head.values)) return e;
  if (head.hasDrillDown) {
    drillDown_ = std::make_unique<DSDrillDownParameters>();
    if (auto e = drillDown_->LoadTSLV(stream)) return e;
  }
  if (auto e = loadAlerts(stream)) return e;
  return readMark(stream, kEntryEnd, kEntryEnd);
}

ErrorCode DSDataSourceParameters::CreateFromTSLV(QMTSLVStream& stream,
                                                 std::unique_ptr<DSDataSourceParameters>& result) {
  result = nullptr;
  auto read = std::make_unique<DSDataSourceParameters>();
  if (auto e = read->loadTSLV(stream)) return e;
  result = std::move(read);
  return 0;
}

// ---- Those of a tree

DSReportParameters::DSReportParameters(RDReportDocument* report) : report_(report), serial_(nextSerial++) {}

DSReportParameters::DSReportParameters(const DSReportParameters& other) : DSReportParameters(other.report_) {
  for (auto& entry : other.entries_) AddCopy(*entry);
}

DSReportParameters::~DSReportParameters() {
  NotifyDependents(HintDeleted);
  if (listedIn_) listedIn_->RemoveParameterSet(*this);
}

ErrorCode DSReportParameters::Create(RDReportDocument& report, Ref<DSReportParameters>& result, bool prompt) {
  result = nullptr;
  auto made = makeRef<DSReportParameters>(&report);
  if (auto e = made->Fill(prompt)) return e;
  result = std::move(made);
  return 0;
}

ErrorCode DSReportParameters::Fill(bool prompt) {
  if (!report_) return QMSetError(error::parametersNotCreated, error::notSupported);
  std::vector<RDReportDocument*> reports;
  forEachReport(*report_, [&](RDReportDocument& report) { reports.push_back(&report); });
  std::erase_if(entries_, [&](auto& entry) { return std::ranges::count(reports, entry->report_) == 0; });
  for (RDReportDocument* report : reports)
    if (!Find(*report)) entries_.push_back(std::make_unique<DSDataSourceParameters>(report));
  for (auto& entry : entries_)
    if (auto e = entry->Merge({.valueRequired = prompt, .useSubreportLinks = !report_->IsSubreport()}))
      return e;
  return 0;
}

bool DSReportParameters::AreValuesComplete(bool valueRequired) const {
  if (!report_) return false;
  size_t reports = 0;
  bool complete = true;
  forEachReport(*report_, [&](RDReportDocument& report) {
    const DSDataSourceParameters* entry = Find(report);
    complete = complete && entry && entry->AreValuesComplete(valueRequired, !report_->IsSubreport());
    ++reports;
  });
  return complete && reports == entries_.size();
}

DSDataSourceParameters* DSReportParameters::Find(const RDReportDocument& report) const {
  for (auto& entry : entries_)
    if (entry->RefersTo(&report)) return entry.get();
  return nullptr;
}

void DSReportParameters::AddCopy(const DSDataSourceParameters& parameters) {
  auto copy = std::make_unique<DSDataSourceParameters>(parameters);
  std::erase_if(entries_, [&](auto& entry) { return entry->RefersTo(copy->report_); });
  entries_.push_back(std::move(copy));
}

void DSReportParameters::Remove(const RDReportDocument& report) {
  std::erase_if(entries_, [&](auto& entry) { return entry->RefersTo(&report); });
}

bool DSReportParameters::AnyHasAlerts() const {
  return std::ranges::any_of(entries_, &DSDataSourceParameters::HasAlerts);
}

bool DSReportParameters::IsEqual(const QMObject* object) const {
  auto* other = dynamic_cast<const DSReportParameters*>(object);
  return other && other->optionWord == optionWord && other->report_ == report_ &&
         other->entries_.size() == entries_.size() && std::ranges::all_of(entries_, [&](auto& entry) {
           return entry->report_ && entry->IsEqual(other->Find(*entry->report_));
         });
}

ErrorCode DSReportParameters::SaveTSLV(QMTSLVStream& stream) {
  SetHead head{serial_, report_, uint16_t(entries_.size()), optionWord};
  if (auto e = writeRecord(stream, head, kSetForm)) return QMSetError(error::reportParametersFailed, e);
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
  serial_ = head.serial;
  for (uint16_t next = nextSerial; next <= serial_ && !nextSerial.compare_exchange_weak(next, serial_ + 1);)
    continue;
  report_ = head.report;
  optionWord = head.option;

  const StreamReport own(stream, report_);
  while (entries_.size() < head.entries) {
    std::unique_ptr<DSDataSourceParameters> entry;
    if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, entry))
      return QMSetError(error::dataSourceParametersFailed, e);
    entries_.push_back(std::move(entry));
  }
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

}  // namespace vr
