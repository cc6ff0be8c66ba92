// What clients ask of the job's records and of the query that brings them.
#include <algorithm>
#include <list>
#include <span>

#include "database/access/opened_database.h"
#include "database/access/server/query_text.h"
#include "database/definition/database_definition.h"
#include "database/definition/read_request.h"
#include "engine/analysis/report_analysis.h"
#include "engine/analysis/server_work.h"
#include "framework/base/decimal.h"
#include "framework/base/variant.h"
#include "framework/objects/automation_error.h"
#include "output/print/output_target.h"
#include "output/print/print_export_job.h"
#include "output/print/refresh_scope.h"
#include "platform/com/safe_array.h"
#include "platform/window/window.h"
#include "report/definition/formatted_report.h"
#include "report/definition/raised_messages.h"
#include "report/definition/report_definition.h"
#include "report/definition/selection_editor.h"
#include "report/document/held_document.h"
#include "report/document/report_tree.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/needs/olap.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameter_values.h"
#include "report/sources/proposed_values.h"
#include "report/sources/record_reader.h"

namespace vr {
namespace {

// ---- Values for clients

// In the type that the field's width suggests, or in the next one that holds the number.
Variant integerToVariant(FieldType type, int64_t number) {
  const size_t width = FixedSizeOf(type);
  if (width == 1 && number >= 0) {
    Variant byte;
    byte.vt = VT_UI1;
    byte.bVal = uint8_t(number);
    return byte;
  }
  if (width <= 2 && number == int16_t(number)) return int16_t(number);
  return number == int32_t(number) ? Variant(int32_t(number)) : Variant(double(number));
}

Variant valueToVariant(FieldType type, const void* bytes) {
  if (!bytes) return {};
  switch (type) {
    case FieldType::Int8s: return integerToVariant(type, valueAs<int8_t>(bytes));
    case FieldType::Int8u: return integerToVariant(type, valueAs<uint8_t>(bytes));
    case FieldType::Int16s: return integerToVariant(type, valueAs<int16_t>(bytes));
    case FieldType::Int16u: return integerToVariant(type, valueAs<uint16_t>(bytes));
    case FieldType::Int32s: return integerToVariant(type, valueAs<int32_t>(bytes));
    case FieldType::Int32u: return integerToVariant(type, valueAs<uint32_t>(bytes));
    case FieldType::Number:
    case FieldType::Currency: return movePoint(valueAs<double>(bytes), -2);  // held as hundredths
    case FieldType::Boolean: return valueAs<int16_t>(bytes) != 0;
    case FieldType::Date: return DateToVariant(valueAs<int32_t>(bytes));
    case FieldType::Time: return TimeToVariant(valueAs<int32_t>(bytes));
    case FieldType::DateTime: {
      const auto moment = valueAs<DateTime>(bytes);
      return DateTimeToVariant(moment.day, moment.seconds);
    }
    case FieldType::String: return valueText(bytes);
    default: return {};
  }
}

// ---- Rows

// The columns of a rowset: the caller's fields, then the report's formulas. Null stays an empty column.
std::vector<RDFieldDefinition*> columnsOf(std::span<RDFieldDefinition* const> fields,
                                          const RDFieldManager& manager) {
  std::vector<RDFieldDefinition*> columns;
  for (RDFieldDefinition* field : fields) columns.push_back(field && field->IsUsed() ? field : nullptr);
  for (uint16_t i = 0; auto* formula = manager.GetFormulaField(i, {.namedOnly = true}); ++i) {
    const FieldType type = formula->GetValueType();
    if (formula->IsUsed() && !IsMemoType(type) && !IsBinaryType(type) && type != FieldType::Unknown)
      columns.push_back(formula);
  }
  return columns;
}

bool keepsState(const RDFieldDefinition* column) {
  return column && column->HasPrintTimeState();
}

// A formula that counts needs each record once, also those that the caller passes over.
ErrorCode passRow(DSRecordReader& reader, std::span<RDFieldDefinition* const> columns) {
  Ref<DSDataValue> value;
  for (RDFieldDefinition* column : columns)
    if (keepsState(column))
      if (auto e = reader.GetValue(*column, RecordSlot::Current, value)) return e;
  return reader.ReadNext();
}

// Rows are counted as they are delivered, from 0. Where groups are selected or numbered, or totals or
// formulas count, only a walk finds one, unless it is the next.
bool needsWalk(const RDReportDefinition& report) {
  const RDFormulaFieldDefinition* selection = report.GetGroupSelectionFormula();
  const RDSpecialVarFieldDefinition* number = report.GetFieldManager().FindSpecialVarField(vrSVTGroupNumber);
  return (selection && selection->HasText()) || (number && number->IsUsed());
}

// Opens the reader where the last call ended, or by a walk from the first record, or at once at the row.
ErrorCode openAtRow(DSRecordReader& reader, DSDataSourceBase& source, uint32_t row,
                    std::span<RDFieldDefinition* const> columns,
                    const std::optional<PFReportFormatter::RowPlace>& next) {
  if (next && next->row == row) {
    reader.SetSharedValues(next->runningTotals);
    return reader.Open(next->position, next->variables.get());
  }
  std::shared_ptr<SharedValueArray> runningTotals;
  if (auto e = source.CreateRunningTotals(runningTotals)) return e;
  reader.SetSharedValues(runningTotals);
  if (!row || runningTotals || needsWalk(reader.GetReportDefinition()) ||
      std::ranges::any_of(columns, keepsState)) {
    if (auto e = reader.Open({})) return e;
    if (auto e = reader.MatchSharedValues()) return e;
    for (; row && !reader.IsEndOfData(); --row)
      if (auto e = passRow(reader, columns)) return e;
    return 0;
  }
  const auto before = makeRef<DSRecordStore>(&source, /*takeUse=*/true),
             current = makeRef<DSRecordStore>(&source, /*takeUse=*/true);
  if (auto e = source.ReadRecord(row - 1, *before, {})) return e;
  if (auto e = source.ReadRecord(row, *current, {})) return e;
  RecordPosition place;
  makeRef<DSRecordReader>(source, current.get(), before.get())->GetPositionInfo(place);
  place.recordCounter = row;
  return reader.Open(place);
}

ErrorCode readRow(DSRecordReader& reader, std::span<RDFieldDefinition* const> columns, int32_t row,
                  SAFEARRAY* rows) {
  for (int32_t i = 0; i < int32_t(columns.size()); ++i) {
    if (!columns[size_t(i)]) continue;
    Ref<DSDataValue> value;
    const void* bytes = nullptr;
    if (auto e = reader.GetValue(*columns[size_t(i)], RecordSlot::Current, value)) return e;
    if (auto e = value ? value->GetValuePtr(bytes) : ErrorCode()) return e;
    const int32_t place[] = {row, i};
    const Variant item = valueToVariant(columns[size_t(i)]->GetValueType(), bytes);
    if (SafeArrayPutElement(rows, place, &item) != S_OK) return QMSetError(error::memoryFull);
  }
  return 0;
}

// While it lives, a report reads its records where a server would form its groups. What it had comes back
// when they cannot be read; otherwise they serve the pages too.
class WithoutServerGrouping {
 public:
  explicit WithoutServerGrouping(RDReportDocument& report)
      : report_(*report.GetReportDefinition()), sources_(*report.GetDataSourceManager()) {
    sources_.BeginRefresh();
    turn(false);
  }
  WithoutServerGrouping(const WithoutServerGrouping&) = delete;
  ~WithoutServerGrouping() {
    turn(before_);
    sources_.EndRefresh(!hasRecords);
  }
  bool hasRecords = false;

 private:
  void turn(bool on) {
    report_.SetPerformGroupingOnServer(on, /*notify=*/false);
    sources_.InvalidateNodeLists();
  }

  RDReportDefinition& report_;
  DSDataSourceManager& sources_;
  const bool before_ = report_.GetPerformGroupingOnServer();
};

// Describes the query that the data source would make now.
ErrorCode describeQuery(DSDataSourceBase& source) {
  source.GetDataSourceManager()->ResetAllSources();  // A report has one read at a time.
  bool otherValues = false;
  if (auto e = HandParametersToDatabase(source, DatabaseParameters::All, otherValues)) return e;
  if (!source.GetAnalysis()) return QMSetError(error::notSupported);
  ServerWork work;
  return DescribeServerWork(static_cast<DSReportAnalysis&>(*source.GetAnalysis()), &source, work);
}

// Whether all parts of the selection have words.
bool isSaid(const SQLSelection& selection) {
  return selection.kind != SQLSelectionNode::True && std::ranges::all_of(selection.children, isSaid);
}

// Whether the query holds the whole condition that the read was described with. A part may not be offered to
// the driver, and the driver may leave out what it is offered.
ErrorCode findInQuery(DBOpenedDatabase& database, const ReadRequest& condition, bool& holdsAll) {
  holdsAll = false;
  const size_t offered = database.serverRequest.ranges.size();
  // Where nulls become values, each range comes with a test for null.
  const size_t needed = condition.ranges.size() * (database.options.convertNullFieldToDefault ? 2 : 1);
  if (!offered || offered < needed || !condition.selection || !isSaid(*condition.selection)) return 0;
  SQLGeneratedParts query;
  if (auto e = DBDefGetGeneratedQuery(database, query)) return e;
  holdsAll = !query.where.body.empty() && !query.omitted.ranges;
  return 0;
}

// The conditions of the report's record selection that its database is not asked for as a whole. The next
// read must be described anew.
ErrorCode findOwnConditions(const DSDataSourceBase& source, RDReportDefinition& report, std::string& own) {
  RDFormulaFieldDefinition& selection = *report.GetRecordSelectionFormula();
  const std::string text = selection.GetFormulaText();
  std::vector<std::string> conditions;
  {
    const FLNodePtr tree = ParseSelectionFormula(selection);
    if (selection.GetSyntax() == FLSyntax::Basic || HasStatements(tree.get()))
      conditions = {text};
    else
      for (const FLParseNode* term : CollectAndTerms(tree.get()))
        conditions.push_back(JoinableText(*term, text));
  }
  DBDatabaseDefinition& database = report.GetDatabaseDefinition();
  const ParameterContext values = ParameterContextOf(source.GetParameters());
  SelectionEditor alone(report);  // Holds one condition at a time: the database is asked for each alone.
  for (const std::string& condition : conditions) {
    if (auto e = alone.SetText(SelectionEditor::Records, condition)) return e;
    ServerSelectionRangeTree tree;
    bool saysAll = false;
    if (auto e = AnalyseSelectionFormula(&alone.GetFormula(SelectionEditor::Records), values, tree, saysAll,
                                         /*keepFormulasAsFields=*/false))
      return e;
    ReadRequest request;
    tree.DescribeTo(request);
    if (auto e = database.DescribeRead(request)) return e;
    bool isAsked = false;
    if (saysAll && database.options().useIndexForSpeed)  // Without it the database is asked for none of them.
      if (auto e = findInQuery(database.GetOpenedDatabase(), request, isAsked)) return e;
    if (!isAsked) AppendTerm(own, condition);
  }
  return 0;
}

}  // namespace

ErrorCode PrintExportJob::runWithShownRecords(const std::function<ErrorCode()>& run) {
  const ErrorCode failure = guarded(run);
  if (!failure || !QMMakeCurrentError(failure)->HasCode(error::fieldWithoutValue)) return failure;
  std::vector<RDReportDocument*> grouped;
  forEachReport(document_, [&](RDReportDocument& report) {
    if (report.GetDataSourceManager()->HoldsServerGroups()) grouped.push_back(&report);
  });
  if (grouped.empty()) return failure;
  SetOutput(nullptr);
  std::list<WithoutServerGrouping> reading;
  for (RDReportDocument* report : grouped) reading.emplace_back(*report);
  const ErrorCode again = guarded(run);
  for (WithoutServerGrouping& each : reading) each.hasRecords = !again;
  return again;
}

HRESULT PrintExportJob::ReadRecords(const GUID& iid, bool discardFirst) {
  if (isBusy()) return E_ACCESSDENIED;
  if (discardFirst) DiscardSavedData();
  // Not `whole` in a refresh: one that is cancelled brings the former records back itself.
  const HRESULT status = runFor(nullptr, iid,
                                [](PageOutputTarget& output, QMDrawContext&) -> ErrorCode {
                                  return output.GetDataSource()->IsReadingComplete()
                                             ? ErrorCode()
                                             : QMSetError(error::firstPassNotFinished);
                                },
                                {.read = true, .whole = !RefreshScope::IsOpen()});
  counts_.printed = 0;
  return status;
}

HRESULT PrintExportJob::Refresh(const GUID& iid, const std::function<void()>& applyValues) {
  if (isBusy()) return E_ACCESSDENIED;
  const std::vector<DSReportParameters*>& listed = document_.GetParameterSets();
  const std::vector<Ref<DSReportParameters>> before(listed.begin(), listed.end());
  const ProposedValues last(Ref<DSReportParameters>(parameters_ ? parameters_.get() : findFreeParameters()));
  const UnchangedDesign unchanged(document_);
  const Counts countsBefore = counts();
  noteOthersSelection();
  const RaisedMessages messagesBefore(*document_.GetReportDefinition());
  // Records for a viewer's new selection give way to the complete ones before them.
  settleRecords();
  const std::optional<FormulaBefore> selectionBefore = std::exchange(selectionBefore_, {});
  forEachManager(document_, std::mem_fn(&DSDataSourceManager::BeginRefresh));
  DiscardSavedData();
  const auto end = [&](bool takesBack) {
    if (takesBack) {
      if (selectionBefore) returnTo(*selectionBefore);
      DiscardSavedData();
      for (const Ref<DSReportParameters>& set : before)
        if (!std::ranges::count(listed, set.get())) document_.KeepParameterSet(set);
    }
    forEachManager(document_, [&](DSDataSourceManager& sources) { sources.EndRefresh(takesBack); });
    if (!takesBack) return;
    counts_ = countsBefore;
    messagesBefore.PutBack();
  };
  try {
    applyValues();  // not before: the parameters' values go with the records
  } catch (...) {   // There may be no such parameter.
    end(true);
    throw;
  }
  HRESULT status = S_OK;
  {
    const RefreshScope reading;
    status = ReadRecords(iid);
  }
  refreshed_ = document_.GetPrintDateTime();
  if (!failed(status)) {
    const auto openCubes = [](DSDataSourceManager& sources) {
      return sources.GetOlapGridStore().OpenCubes();
    };
    const ErrorCode e = guarded([&] { return forEachManager(document_, openCubes); });
    if (e) status = finishRun(e, iid);
  }
  end(failed(status));
  return status;
}

HRESULT PrintExportJob::GetNextRows(int32_t startRow, int32_t& rowCount, VARIANT* rowset,
                                    std::span<RDFieldDefinition* const> fields, const GUID& iid) {
  const int32_t wanted = std::exchange(rowCount, 0);
  VariantInit(rowset);
  if (wanted < 0) return E_INVALIDARG;
  Variant rows;
  int32_t delivered = 0;
  bool hasOnlyGroups = false;
  const auto fill = [&](PageOutputTarget& output, QMDrawContext&) -> ErrorCode {
    DSDataSourceBase& source = *output.GetDataSource();
    // Where the server forms the groups, a data source has no single records. Only ranges that reach the
    // details have `withSummaries`.
    hasOnlyGroups = !source.GetFormattedReport().GetRange().withSummaries;
    if (hasOnlyGroups) return 0;
    const std::vector<RDFieldDefinition*> columns =
        columnsOf(fields, source.GetDocument()->GetReportDefinition()->GetFieldManager());
    const SAFEARRAYBOUND bounds[] = {{uint32_t(wanted), 0}, {uint32_t(columns.size()), 0}};
    rows.parray = SafeArrayCreate(VT_VARIANT, 2, bounds);
    if (!rows.parray) return QMSetError(error::memoryFull);
    rows.vt = VT_ARRAY | VT_VARIANT;

    PFReportFormatter* formatter = nullptr;
    if (auto e = PFReportFormatter::FindOrCreate(source, parameters_.get(), formatter)) return e;
    const auto reader = makeRef<DSRecordReader>(source);
    const auto first = uint32_t(std::max(startRow, 1) - 1);
    if (auto e = openAtRow(*reader, source, first, columns, std::exchange(formatter->nextRow, {}))) return e;
    for (; delivered < wanted && !reader->IsEndOfData(); ++delivered) {
      if (auto e = readRow(*reader, columns, delivered, rows.parray)) return e;
      if (auto e = reader->ReadNext()) return e;
    }
    if (reader->IsEndOfData()) return 0;
    PFReportFormatter::RowPlace next{first + uint32_t(delivered), {}, reader->GetSharedValues(), {}};
    reader->GetPositionInfo(next.position);
    if (auto e = reader->EvaluateVariables(next.variables, FLValueSetKind::Printing)) return e;
    formatter->nextRow = std::move(next);
    return 0;
  };
  HRESULT status = runFor(nullptr, iid, fill, {.read = true, .whole = true});
  if (hasOnlyGroups) {
    WithoutServerGrouping reading(document_);
    status = runFor(nullptr, iid, fill, {.read = true, .whole = true});
    reading.hasRecords = status == S_OK;
  }
  if (status != S_OK) return status == E_ACCESSDENIED || status == E_OUTOFMEMORY ? status : E_FAIL;
  rowCount = delivered;
  *rowset = rows;
  VariantInit(&rows);  // The caller frees them.
  return S_OK;
}

HRESULT PrintExportJob::GetSQLQueryString(const GUID& iid, std::string& text) {
  return runFor(nullptr, iid, [&](PageOutputTarget& output, QMDrawContext&) -> ErrorCode {
    DSDataSourceBase& source = *output.GetDataSource();
    RDReportDefinition& report = *document_.GetReportDefinition();
    DBDatabaseDefinition& database = report.GetDatabaseDefinition();
    if (auto e = describeQuery(source)) return e;
    if (text.empty()) return database.GetQueryText(text);

    SQLQueryChange change;
    if (auto e = database.SetQueryText(text, change)) return e;
    document_.SetModified(true);
    if (change.whereReplaced) {
      if (RDFormulaFieldDefinition* selection = report.GetRecordSelectionFormula()) {
        std::string own;
        if (auto e = findOwnConditions(source, report, own)) return e;
        if (auto e = report.SetSelectionFormula(*selection, own, selection->GetSyntax())) return e;
      }
    }
    if (change.changed) document_.GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/true);
    return 0;
  });
}

void PrintExportJob::ReleaseRecords() {
  if (isBusy()) return;
  source_.Set(nullptr);
  whole_.Set(nullptr);
  part_.Set(nullptr);
  around_.Set(nullptr);
  dropFormerRecords();
}

void PrintExportJob::DiscardSavedData() {
  if (isBusy()) return;
  ReleaseRecords();
  const HeldDocument held(document_);
  document_.GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/true);
  if (held.HasLostContents()) return;  // This job has gone with them.
  document_.DropParameterSetsWithoutValues();
  promptAgain_ = true;
  parameters_ = nullptr;
  hasForgottenValues_ = true;
}

HRESULT PrintExportJob::SetDialogParentWindow(const GUID& iid, uint32_t window) {
  const HWND own = !window || windowFrom(window) ? window : adoptHostWindow(window);
  if (window && !own) return RaiseAutomationErrorFromString(iid, error::invalidParentWindow.value);
  dialogParent_ = own;
  return S_OK;
}

CWnd* PrintExportJob::GetDialogParent() const {
  return windowFrom(dialogParent_);
}

}  // namespace vr
