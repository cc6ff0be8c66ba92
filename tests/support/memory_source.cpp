/*
 * Reads rows from memory into sorted, totalled records for a formatted report, and evaluates its
 * formulas at three levels: once before reading, for each row while reading, and for a section
 * while printing. Create registers the source and starts the read. LayOut first gives fields their
 * places, on which the stores, the totaller and the sort keys depend; then rows are filled,
 * selected, counted and packed, and at the end sorted before the totals are finished. complete_ is
 * set only after all that, and a read that ends without it drops its records.
 */
#include "support/memory_source.h"

#include "framework/base/progress_listener.h"
#include "framework/base/text.h"
#include "framework/document/summary_info.h"
#include "platform/system/stack.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/definition/formula_interface.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/hints.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

using Origin = ValueDescription::Origin;

constexpr size_t kMostBytesOfCharacter = 4, kLongestSpecialText = 254;

// The formulas whose results others read as values; those of formats and selections are evaluated by their
// users.
RDFormulaFieldDefinition* asValueFormula(RDFieldDefinition* field) {
  using enum FLFormulaKind;
  constexpr FLFormulaKind kKinds[] = {Named, AnonymousNumber, RunningTotalCondition, AnonymousTyped};
  // Null, fields that are no formulas and unused formulas all give null, so callers can pass in
  // whatever field they have.
  auto* formula = field && field->IsFormulaField() ? static_cast<RDFormulaFieldDefinition*>(field) : nullptr;
  return formula && formula->IsUsed() && std::ranges::count(kKinds, formula->GetFormulaKind()) ? formula
                                                                                               : nullptr;
}

// Each formula of the level behind those that it uses, unless it is among the `taken`.
void addInOrder(RDFieldDefinition* field, EvaluationLevel level, FieldCollector& taken,
                std::vector<RDFormulaFieldDefinition*>& formulas) {
  RDFormulaFieldDefinition* formula = asValueFormula(field);
  // A formula is marked as taken before its references are followed, so it is listed once and a
  // circle of references ends. A formula of another level is skipped together with all behind it.
  if (!formula || formula->GetEvaluationLevel() != level || !taken.Add(formula)) return;
  if (isStackNearlyFull()) QMThrowError(error::formulaTooComplex);
  // If A uses B and C, and B uses C, the result is C, B, A.
  for (RDFieldDefinition* used : formula->GetReferencedFields()) addInOrder(used, level, taken, formulas);
  formulas.push_back(formula);
}

std::vector<RDFormulaFieldDefinition*> formulasInOrder(const RDFieldManager& fields, EvaluationLevel level) {
  std::vector<RDFormulaFieldDefinition*> formulas;
  FieldCollector taken;
  for (RDFieldDefinition* field : fields.GetFields(FieldKind::Formula))
    addInOrder(field, level, taken, formulas);
  return formulas;
}

ValueBytes specialText(std::string_view text) {
  // An empty text counts as no value.
  return text.empty() ? ValueBytes() : ValueBytes::OfText(cutText(text, kLongestSpecialText));
}

ValueBytes specialText(const RDFormulaFieldDefinition* formula) {
  return formula ? specialText(formula->GetFormulaText()) : ValueBytes();
}

}  // namespace

ErrorCode MemorySource::Create(RDReportDocument& document, MemoryRows rows, DataSourceUse& use,
                               DSReadProgressListener* listener) {
  // Emptied first, so that the caller holds no source when a step before the registration fails.
  use.Set(nullptr);
  DSDataSourceManager& manager = *document.GetDataSourceManager();
  RDFormattedReport* report = nullptr;
  if (auto e = document.GetReportDefinition()->CompileSelectionFormulas()) return e;
  if (auto e = manager.GetFirstFormattedReport(report)) return e;
  auto made = std::make_unique<MemorySource>(*report, std::move(rows));
  // The reference is taken while made still owns the source, which then moves to the manager.
  MemorySource& source = *made;
  if (auto e = manager.RegisterDataSource(std::move(made))) return e;
  // The source is in use before the read starts, and stays so when the read returns an error.
  use.Set(&source);
  return source.ReadAllRecords(listener);
}

MemorySource::MemorySource(RDFormattedReport& report, MemoryRows rows)
    : MemorySourceBase(report, DSDataSourceParameters(report.GetDefinition().GetDocument())),
      rows_(std::move(rows)) {}

MemorySource::~MemorySource() {
  // Ends the job that the first read asked for, with the same pointer as it gave to StartJob.
  if (jobStarted_)
    GetDocument()->GetFormulaInterface()->GetUserFunctionLibraries().EndJob(
        static_cast<DSDataSourceBase*>(this));
}

RDReportDefinition& MemorySource::definition() const {
  return GetFormattedReport().GetDefinition();
}

// ---- Where values are

MemorySource::Value& MemorySource::addValue(RDFieldDefinition& field) {
  // Creates the entry at the first request, recognized by its unset field. columns_ and
  // sectionFormulas_ keep pointers to entries, so values_ must not move them.
  Value& value = values_[&field];
  if (value.field) return value;
  value.field.Set(&field);
  // Each value starts as computed, with the next free index; place changes the origin of those
  // that are stored in records.
  value.description = {Origin::Computed, valueCount_++};
  if (const int32_t level = groupLevelOf(field); level >= 0) value.description.level = uint16_t(level);
  if (RDFormulaFieldDefinition* formula = asValueFormula(&field))
    if (formula->IsEvaluatedWhilePrintingRecords() && formula->IsEmpty())
      plainFormulas_.push_back(value.description.index);
  return value;
}

ErrorCode MemorySource::DescribeValue(const RDFieldDefinition& field, ValueDescription& description) {
  // The map needs a field that can be changed, hence the cast. A field unknown until now gets its
  // index here, so values_ can also grow after LayOut.
  description = addValue(const_cast<RDFieldDefinition&>(field)).description;
  return 0;
}

std::optional<FieldPlace> MemorySource::GetGroupNumberPlace(uint16_t level) const {
  const auto found = groupNumbers_.find(level);
  return found == groupNumbers_.end() ? std::nullopt : std::optional(found->second);
}

ErrorCode MemorySource::place(Value& value, bool inFormulaRecord) {
  const RDFieldDefinition& field = *value.field;
  // A memo takes no room in the packed record, only the next number among the memo buffers.
  if (field.IsMemo()) {
    value.description.origin = Origin::Memo;
    value.description.memoIndex = memoCount_++;
    return 0;
  }
  // The length counts characters and one for the end, so 11 gives 10 * 4 + 1 = 41 bytes. A length
  // of 0 still leaves one byte for the end. addPlace ignores this for types of fixed size.
  const size_t textRoom = (std::max(field.GetLength(), 1u) - 1) * kMostBytesOfCharacter + 1;
  const auto place = records_.addPlace(field.GetValueType(), textRoom, inFormulaRecord);
  if (!place) return QMSetError(error::fieldNotInRecord);
  value.description.origin = Origin::Record;
  value.description.place = *place;
  return 0;
}

// Starts from nothing, so that a second read does not inherit places or indexes.
ErrorCode MemorySource::LayOut() {
  totaller_ = nullptr;
  values_.clear();
  columns_.clear();
  groupNumbers_.clear();
  plainFormulas_.clear();
  valueCount_ = memoCount_ = 0;
  // Indexes start again at 0, so an old value left in this store would pass for that of another
  // field.
  beforeReading_->ClearValues();

  RDFieldManager& fields = definition().GetFieldManager();
  beforeReadingFormulas_ = formulasInOrder(fields, EvaluationLevel::BeforeReading);
  whileReadingFormulas_ = formulasInOrder(fields, EvaluationLevel::WhileReading);
  const std::vector<RDGroupAreaPair*> numbered = GetFormattedReport().GetGroupsInOriginalOrder();
  // Bits are counted for all columns and formulas, though unused fields and memos take no place.
  records_ = MemoryRecords(rows_.columns.size() + numbered.size(), whileReadingFormulas_.size());

  // Group numbers get their places first, under the group's own number as the level.
  for (const RDGroupAreaPair* group : numbered)
    groupNumbers_[uint16_t(group->GetGroupNumber())] = *records_.addPlace(FieldType::Int32u, 0, false);
  for (RDFieldDefinition* field : fields.GetFields(FieldKind::Database)) {
    if (!field->IsUsed() || field->IsBinary()) continue;
    const auto column = std::ranges::find(rows_.columns, fieldNameKey(field->GetFormulaName()),
                                          [](auto& c) { return fieldNameKey(c.tableAlias + "." + c.name); });
    // A column of another type is treated like a missing one, as its bytes would be misread.
    if (column == rows_.columns.end() || column->type != field->GetValueType())
      return QMSetError(error::fieldWithoutValue);
    if (auto e = place(addValue(*field), false)) return e;
    columns_.push_back({size_t(column - rows_.columns.begin()), &addValue(*field)});
  }
  for (RDFormulaFieldDefinition* formula : whileReadingFormulas_)
    if (auto e = place(addValue(*formula), true)) return e;
  // Comes after the stored values, whose entries then already exist.
  planSections();
  return 0;
}

// A formula that keeps state is evaluated once in an area, with the first section that needs it.
void MemorySource::planSections() {
  constexpr FieldWalk kShown{.formatFormulas = true};
  sectionFormulas_.clear();
  for (const RDAreaPair* pair : GetFormattedReport().GetAreaPairs())
    for (const RDArea* area : {&pair->GetHeaderArea(), &pair->GetFooterArea()}) {
      // Both collectors last for the whole area. When two sections show the same formula, the
      // first one plans it and the second finds it taken.
      FieldCollector shown, taken;
      // Fields in the area's own options are collected before any section, so they fall to the
      // first one.
      area->GetOptions().GetUsedFields(shown, kShown);
      for (const auto& section : area->GetSections()) {
        section->VisitUsedFields(shown, kShown);
        Formulas formulas;
        for (RDFieldDefinition* field : shown)
          addInOrder(field, EvaluationLevel::WhilePrinting, taken, formulas);
        // Other formulas were still added to taken, but get no plan here.
        for (RDFormulaFieldDefinition* formula : formulas)
          if (!formula->IsEmpty() && formula->GetFormulaKind() == FLFormulaKind::Named)
            sectionFormulas_[section.get()].push_back(&addValue(*formula));
      }
    }
}

// The totaller only counts: the records must lie in the order of its groups.
void MemorySource::addSortKeys(const DSTotallerInfo& info) {
  // Gives null for fields without bytes in the record, such as memos and computed values, so these
  // never become keys.
  auto placeOf = [&](const RDFieldDefinition* field) {
    const auto value = values_.find(field);
    const bool inRecord = value != values_.end() && value->second.description.origin == Origin::Record;
    return inRecord ? &value->second.description.place : nullptr;
  };
  // Group keys come first, by level, and the sort fields after them, so the latter only order
  // records within a group.
  orderKeys_.clear();
  for (uint16_t level = 1; level <= info.GetGroupCount(); ++level) {
    const DSGroupSubtotalInfo& group = info.GetGroupInfo(level);
    const FieldPlace *first = placeOf(group.GetGroupField()), *second = placeOf(group.GetSecondField());
    if (group.IsOriginalOrder())
      records_.addSortKey(groupNumbers_.at(level), {FieldType::Int32u});
    else if (first)
      records_.addSortKey(*first, group.GetOrder());
    // Only groups in specified order go on from here, since their keys can discard records and may
    // need a second key.
    if (!first || group.GetOptions().GetSortDirection() != vrSpecifiedOrder) continue;
    orderKeys_.push_back(*first);
    // The second field sorts just the records whose first key is kOwnGroupKey; the others keep
    // their order among themselves.
    if (second) records_.addSortKey(*second, group.GetSecondOrder(), {{*first, group.kOwnGroupKey}});
  }
  for (const RDSortField* sort : GetFormattedReport().GetRecordSortFields())
    if (const FieldPlace* place = placeOf(sort->GetField())) {
      ValueOrder order = ValueOrder::Exact(place->type, info.GetStringCompare());
      order.descending = sort->GetDirection() == vrDescendingOrder;
      records_.addSortKey(*place, order);
    }
}

// ---- Reading

ErrorCode MemorySource::ReadAllRecords(DSReadProgressListener* listener) {
  // A call during a read, as from a formula or the listener, returns without an error and without
  // starting another read.
  if (complete_ || readNesting_) return 0;
  ++readNesting_;
  const ErrorCode failure = guarded([&] { return read(listener); });
  --readNesting_;
  // complete_ decides and not the error code, because a cancelled read returns 0 and must lose its
  // records as well.
  if (complete_) return 0;
  DiscardSavedData();
  return failure ? QMSetError(error::recordsNotRead, failure) : 0;
}

void MemorySource::DiscardSavedData() {
  complete_ = false;
  totaller_ = nullptr;
  records_ = MemoryRecords();
  // Dependents are told last, when the old records and totals are already gone.
  NotifyDependents(HintStale);
}

ErrorCode MemorySource::read(DSReadProgressListener* listener) {
  fetched_ = 0;
  stopAfterChange_ = false;
  dataDateTime_ = {QMGetToday(), QMGetNow()};
  FLUserFunctionLibraries& libraries = GetDocument()->GetFormulaInterface()->GetUserFunctionLibraries();
  // The job is asked for by the first read only and lasts until the destructor.
  if (auto e = std::exchange(jobStarted_, true) ? ErrorCode()
                                                : libraries.StartJob(static_cast<DSDataSourceBase*>(this)))
    return e;
  if (auto e = LayOut()) return e;
  // Special fields get their values before the formulas below, which may read them.
  if (auto e = RefreshSpecialFields()) return e;
  if (auto e = SetVariableValues(nullptr)) return e;
  for (RDFormulaFieldDefinition* formula : beforeReadingFormulas_)
    if (auto e = evaluate(*formula, *reader_, *beforeReading_, error::beforeReadingFormulasFailed)) return e;

  Ref<DSTotallerInfo> info;
  if (auto e = DSTotallerInfo::Create(info, GetFormattedReport())) return e;
  if (auto e = DSTotaller::Create(totaller_, *info, false, *this))
    return QMSetError(error::totalsNotCreated, e);
  // Keys need the places from LayOut and the groups from info, and must exist before the first
  // record is added.
  addSortKeys(*info);

  bool stopped = false;
  const ErrorCode failure = rows_.forEachRow([&](std::span<const void* const> row) -> ErrorCode {
    if (auto e = takeRow(row)) return e;
    if (listener && IsProgressDue()) {
      listener->OnRecordCount(fetched_);
      NoteProgress();
    }
    // Asked after the row has been taken, so the row at which a stop is noticed still counts.
    stopped = CheckCancel(false) || stopRequested_ || stopAfterChange_;
    // The code only makes forEachRow end; stopped keeps it from being reported as a failure.
    return stopped ? error::recordNotFetched : ErrorCode();
  });
  if (failure && !stopped) return failure;
  // A cancel or a change leaves complete_ false, so ReadAllRecords drops the records. A stop by
  // stopRequested_ alone goes on, and sorts and totals the rows read so far.
  if (cancelled_ || stopAfterChange_) return 0;

  // Must precede FinishTotals, which relies on the records lying in group order.
  records_.sort();
  if (auto e = reader_->EvaluateVariables(finalVariables_, FLValueSetKind::All)) return e;
  if (auto e = totaller_->FinishTotals(listener)) return QMSetError(error::totalsFailed, e);
  complete_ = true;
  if (!listener) return 0;
  // These are the records that passed the selection, whereas the counts during the read include
  // rejected rows.
  listener->OnRecordTotal(records_.size());
  listener->OnRecordCount(records_.size());
  listener->OnRecordProgress(records_.size(), records_.size());
  return 0;
}

void MemorySource::FillRecord(std::span<const void* const> row, DSRecordStore& record) {
  records_.prepare(record);
  record.ClearValues();
  record.memos.assign(memoCount_, DSMemoValueBuffer());
  // The position that the record gets if it is kept; the next row takes the same number when this
  // one is rejected.
  record.SetSequenceNumber(records_.size());
  const bool convertsNulls = ConvertsNullToDefault();
  // Nulls turn into defaults only for values stored in the record. A null memo leaves its fresh
  // buffer as it is.
  for (const auto& [index, value] : columns_) {
    const ValueDescription& description = value->description;
    if (description.origin == Origin::Record)
      record.SetFieldText(*value->field, description,
                          row[index] || !convertsNulls ? row[index] : defaultValueOf(description.place.type));
    else if (row[index])
      record.memos[description.memoIndex].SetText(valueText(row[index]));
  }
}

// The while-reading formulas come before the selection, which may use them, and only a record that
// passes reaches the totaller and the store.
ErrorCode MemorySource::takeRow(std::span<const void* const> row) {
  ++fetched_;
  FillRecord(row, *current_);
  for (RDFormulaFieldDefinition* formula : whileReadingFormulas_)
    if (auto e = evaluate(*formula, *reader_, *current_, error::whileReadingFormulasFailed)) return e;
  bool passes = true;
  // A rejected row returns 0, so the reading goes on with the next one.
  if (auto e = select(passes); e || !passes) return e;
  if (auto e = totaller_->AddRecord(*current_)) return QMSetError(error::recordNotTotalled, e);
  // The group numbers' bits must be set before the record is packed, since add leaves out a value
  // whose bit is off.
  for (const auto& [level, place] : groupNumbers_) place.setPresent(current_->record.data(), true);
  records_.add(*current_);
  return 0;
}

ErrorCode MemorySource::select(bool& passes) {
  // The second formula is evaluated only if the first let the record pass; one without text
  // rejects nothing.
  for (RDFormulaFieldDefinition* selection :
       {GetFormattedReport().GetRecordSelectionFormula(), definition().GetSupplementarySelectionFormula()})
    if (passes && selection && selection->HasText())
      if (auto e = selection->EvaluateCondition(reader_.get(), passes))
        return QMSetError(error::recordSelectionFailed, e);
  // Drops records whose key in a specified order is kDiscardedKey, whatever the formulas said.
  for (const FieldPlace& place : orderKeys_)
    if (DSDataValue::ToDouble(place.type, MemoryRecords::valueIn(*current_, place)) ==
        DSGroupSubtotalInfo::kDiscardedKey)
      passes = false;
  return 0;
}

ErrorCode MemorySource::ReadStoredRecord(uint32_t readingPosition, DSRecordStore& record) {
  if (readingPosition >= records_.size()) return QMSetError(error::recordNotRead);
  // Reading takes one packed memo for each buffer, so their number must be that of the layout.
  record.memos.resize(memoCount_);
  records_.read(readingPosition, record);
  return 0;
}

// ---- Formulas and special fields

ErrorCode MemorySource::evaluate(RDFormulaFieldDefinition& formula, DSRecordReader& reader,
                                 DSRecordStore& record, ErrorCode whenItFails) {
  ErrorCode failure = formula.Evaluate({&reader});
  const void* result = formula.GetResultData();
  // Only formulas evaluated while reading get a default for null; at the other levels the null is
  // stored.
  if (!result && formula.IsEvaluatedWhileReadingRecords() && ConvertsNullToDefault())
    result = defaultValueOf(formula.GetValueType());
  // After a failed evaluation nothing is stored, and the cause is wrapped in the caller's error.
  if (!failure) failure = reader.StoreFieldValue(formula, result, &record);
  return failure ? QMSetError(whenItFails, failure) : 0;
}

// They may read the page number, a running total, or a formula that has a new value.
void MemorySource::forgetPlainFormulas(DSRecordStore& record) const {
  for (uint16_t index : plainFormulas_) record.ForgetValue(index);
}

ErrorCode MemorySource::EvaluateSectionFormulas(const RDSection& section, DSRecordReader& reader) {
  DSRecordStore* record = reader.GetRecord();
  if (!record) return 0;
  // Done even for a section without a plan, as results from the section before may be out of date.
  forgetPlainFormulas(*record);
  const auto planned = sectionFormulas_.find(&section);
  if (planned == sectionFormulas_.end()) return 0;
  for (const Value* value : planned->second) {
    // Checked anew, because a formula that is no longer used is then skipped.
    RDFormulaFieldDefinition* formula = asValueFormula(value->field.get());
    if (auto e = formula ? evaluate(*formula, reader, *record, error::formulaEvaluationFailed) : ErrorCode())
      return e;
    // Plain formulas may read the value just stored, so they lose their results after each
    // evaluation.
    forgetPlainFormulas(*record);
  }
  return 0;
}

ErrorCode MemorySource::RefreshSpecialFields() {
  RDReportDocument& document = *GetDocument();
  // A date or time that is already set stays, so only the first refresh chooses it.
  if (document.GetPrintDate() == kNoDate) document.SetPrintDate(QMGetToday(), false);
  if (document.GetPrintTime() == kNoTime) document.SetPrintTime(QMGetNow(), false);
  const bool isMain = !document.IsSubreport();
  // A subreport has no summary here: its title is the report's name, and its comments, author,
  // file name and creation date stay empty.
  const SummaryInfo* summary = isMain ? document.GetSummaryInfo() : nullptr;
  const int32_t created = summary ? summary->GetCreateTime() : kNoDate;
  const std::pair<VRSpecialVarType, ValueBytes> specials[] = {
      {vrSVTPrintDate, ValueBytes::Of(document.GetPrintDate())},
      {vrSVTPrintTime, ValueBytes::Of(document.GetPrintTime())},
      {vrSVTModificationDate, ValueBytes::Of(document.modificationDate.day)},
      {vrSVTModificationTime, ValueBytes::Of(document.modificationDate.seconds)},
      {vrSVTDataDate, ValueBytes::Of(GetDataDate())},
      {vrSVTDataTime, ValueBytes::Of(GetDataTime())},
      {vrSVTReportTitle, specialText(isMain ? document.GetSummaryTitle() : document.GetReportName())},
      {vrSVTReportComments, specialText(summary ? summary->GetComments() : "")},
      {vrSVTRecordSelection, specialText(GetFormattedReport().GetRecordSelectionFormula())},
      {vrSVTGroupSelection, specialText(definition().GetGroupSelectionFormula())},
      {vrSVTFilename, specialText(isMain ? document.GetPathName() : "")},
      {vrSVTFileAuthor, specialText(summary ? summary->GetAuthor() : "")},
      {vrSVTFileCreationDate, created == kNoDate ? ValueBytes() : ValueBytes::Of(created)},
  };
  // The values go into the store for values from before reading, not into each record. Special
  // fields that the report lacks are passed over.
  for (const auto& [type, value] : specials)
    if (RDFieldDefinition* field = definition().GetFieldManager().FindSpecialVarField(type))
      if (auto e = beforeReading_->SetFieldText(*field, value.data()))
        return QMSetError(error::specialFieldsFailed, e);

  // Formulas may have the old print date in their code, or in their result.
  if (auto e = definition().CompileSelectionFormulas()) return e;
  // Only formulas for which IsEmpty holds lose their results; the others keep what they stored.
  for (const auto& [key, value] : values_)
    if (RDFormulaFieldDefinition* formula = asValueFormula(value.field.get()); formula && formula->IsEmpty())
      beforeReading_->ForgetValue(value.description.index);
  return 0;
}

}  // namespace vr
