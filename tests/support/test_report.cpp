/*
 * Builds report documents over the test database and gives tests short ways to add fields and
 * groups, to save a definition and to read it back. Failing calls go through must, which turns an
 * error code into an exception, while load and GetValue return the code to their caller. A formula
 * that is evaluated with a TestReader asks this reader for its fields, so nested formulas come
 * back through GetValue. The document passes its change notices and errors to the TestReport that
 * owns it.
 */
#include "support/test_report.h"

namespace vr {

void must(ErrorCode code) {
  if (!code) return;
  // There may be no current error; the message then has only the number.
  const QMErrorInfoPtr error = QMGetCurrentError();
  throw std::runtime_error("error " + std::to_string(code.value) +
                           (error ? ": " + error->GetRootMessage() : ""));
}

RDReportDefinition& addSubreport(RDReportDocument& parent) {
  RDReportDocument* document = parent.CreateSubreport();
  if (!document) throw std::runtime_error("no subreport");
  // The definition has to be in the document before Initialize is called through it. The document
  // owns it, so the returned reference lasts no longer than the subreport.
  document->SetReportDefinition(std::make_unique<RDReportDefinition>(document));
  must(document->GetReportDefinition()->Initialize(TestDatabase::NewDefinition(), nullptr, false));
  return *document->GetReportDefinition();
}

// A null is a success that leaves the value empty, so callers have to check both the code and the
// value.
ErrorCode TestReader::GetValue(RDFieldDefinition& field, RecordSlot slot, Ref<DSDataValue>& value) {
  value = nullptr;
  // Unsigned on purpose of the test below: from row 0, a slot one before Current wraps to a huge
  // number, which lies beyond every column and so gives null. From row 2 it gives row 1.
  const size_t at = row + size_t(slot) - size_t(RecordSlot::Current);
  ValueBytes bytes;
  // Comes first, so a test can also replace the value of a database field, formula or parameter.
  // The slot plays no part here.
  if (auto given = values.find(&field); given != values.end()) {
    bytes = given->second;
  } else if (field.IsDatabaseField()) {
    const TestDatabase database(GetReportDefinition().GetDatabaseDefinition());
    const auto& column = database.column(field.GetFormulaName()).rows;
    if (at < column.size()) bytes = column[at];
  } else if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(&field)) {
    // Passes this reader on, so the formula reads its own fields at the same row.
    if (auto e = formula->Evaluate({this})) return e;
    bytes = ValueBytes::Copy(field.GetValueType(), formula->GetResultData());
  } else if (auto* parameter = dynamic_cast<RDPromptingVarFieldDefinition*>(&field)) {
    if (const ValueBytes* first = parameter->GetNthDefaultValue(0)) bytes = *first;
  }
  if (bytes.IsNull()) return 0;
  if (!IsBinaryType(field.GetValueType())) {
    value = makeRef<DSCachedDataValue>(&field, std::move(bytes));
    return 0;
  }
  // The size is read before the next line moves the bytes away.
  auto blob = makeRef<DSSpilledDataValue>(&field, nullptr, uint32_t(bytes.size()), 0);
  blob->SetLoaded(std::move(bytes));
  value = std::move(blob);
  return 0;
}

// Leaves the definition to load. The database is saved first because the records that load reads
// are to find it in the document's storage.
TestReport::TestReport(Empty) : document_(makeKept<Document>(*this)) {
  if (!document_->StartNewDocument()) throw std::runtime_error("no storage");
  must(TestDatabase::NewDefinition()->SaveToReport(*document_));
}

TestReport::TestReport() : document_(makeKept<Document>(*this)) {
  if (!document_->ResetReportDefinition()) throw std::runtime_error("no storage");
  must(definition().Initialize(TestDatabase::NewDefinition(), std::make_unique<UnPrinter>(), true));
  must(definition().FinishLoading());
  // Setting up sends notices too. Without this, a test would find them among the changes it caused
  // itself.
  changes.clear();
  document_->SetModified(false);
}

RDFieldDefinition& TestReport::field(std::string_view formulaName) const {
  RDFieldDefinition* found = nullptr;
  must(fields().FindFieldByName(formulaName, found));
  // A search can succeed without finding anything, which must does not notice.
  if (!found) throw std::out_of_range(std::string(formulaName));
  return *found;
}

RDFormulaFieldDefinition& TestReport::addFormula(std::string name, std::string text,
                                                 const FormulaRole& role) {
  RDFormulaFieldDefinition* formula = nullptr;
  must(fields().AddFormulaField(std::move(name), role, formula));
  formula->SetFormulaText(std::move(text));
  return *formula;
}

RDFormulaFieldDefinition* TestReport::conditional(int32_t attribute, std::string text,
                                                  RDFieldDefinition* shown) {
  // All of these get the same name, so keep the returned pointer instead of looking one up by
  // name.
  return &addFormula(std::string(kUnnamedFormula), std::move(text),
                     {FLFormulaKind::Format, attribute, FormulaName::None, shown});
}

RDPromptingVarFieldDefinition& TestReport::addParameter(std::string name, FieldType type,
                                                        const ParameterSettings& settings) {
  RDPromptingVarFieldDefinition* parameter = nullptr;
  must(fields().AddParameterField(std::move(name), type, settings, parameter));
  return *parameter;
}

RDSummaryFieldDefinition& TestReport::summary(RDFieldDefinition& of, uint16_t level,
                                              VRSummaryType operation) {
  RDSummaryFieldDefinition* made = nullptr;
  must(fields().GetGroupSummaryField(definition().GetAreaPairForLevel(level), {&of, operation}, made));
  return *made;
}

RDGroupAreaPair& TestReport::addGroup(RDFieldDefinition& on, int32_t condition, VRSortDirection order) {
  auto& group = definition().InsertGroupAreaPair(
      std::make_unique<RDGroupAreaPair>(definition().GetNumberOfGroups(), &definition()));
  group.SetGroupCondition(RDGroupOptions(&on, condition, order));
  return group;
}

std::string TestReport::save() const {
  std::string bytes;
  must(write(bytes, [&](QMTSLVStream& stream) { return definition().SaveTSLV(stream); }));
  return bytes;
}

ErrorCode TestReport::load(std::string bytes) {
  auto loadFrom = [&](QMTSLVStream& stream) {
    return RDReportDefinition::LoadTSLV(*document_, stream);
  };
  // A failed read returns at once, so FinishLoading does not run on a half-read definition.
  if (auto e = read(std::move(bytes), loadFrom)) return e;
  return definition().FinishLoading();
}

std::unique_ptr<TestReport> TestReport::reread() const {
  auto copy = std::make_unique<TestReport>(Empty{});
  // The copy began with a fresh database definition. This one has to be saved before load, so that
  // changes made to the tables reach the copy.
  must(definition().GetDatabaseDefinition().SaveToReport(copy->document()));
  must(copy->load(save()));
  must(copy->definition().GetDatabaseDefinition().ConnectSessions());  // The server may outlive this report.
  return copy;
}

void TestReport::Document::UpdateAllViews(QMView*, int32_t code, QMChangeData* notice) {
  // Noted before the callback runs, so onChange already finds the code in the list.
  test_.changes.push_back(code);
  if (test_.onChange) test_.onChange(code, notice);
}

bool TestReport::Document::ReportError(ErrorCode code) {
  // Only collects the error and does not throw, so a test has to look at the list.
  test_.errors.push_back(code);
  return true;
}

}  // namespace vr
