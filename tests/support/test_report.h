// A new report over the tables of test_database.h. What fails here throws.
//
//   TestReport report;
//   FieldReference net(nullptr, &report.addFormula("Net", "{Orders.Amount} * 2"));   // its use compiles it
//   report.addGroup(report.field("Customers.Country"));
//   CHECK(format.Evaluate({report.reader(2).get()}, result) == 0);
#pragma once
#include <map>

#include "framework/files/memory_file.h"
#include "framework/print/printer.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/summary_field.h"
#include "report/sources/record_reader.h"
#include "support/test_database.h"

namespace vr {

inline void must(ErrorCode code) {
  if (code) throw std::runtime_error("error " + std::to_string(code.value));
}

// A new subreport without page areas, which no object shows yet.
inline RDReportDefinition& addSubreport(RDReportDocument& parent) {
  RDReportDocument* document = parent.CreateSubreport();
  if (!document) throw std::runtime_error("no subreport");
  document->SetReportDefinition(std::make_unique<RDReportDefinition>(document));
  must(document->GetReportDefinition()->Initialize(nullptr, nullptr, false));
  return *document->GetReportDefinition();
}

// Stands at one row. It computes formulas, gives parameters their first default value, and other fields what
// `values` has for them.
class TestReader : public DSRecordReader {
 public:
  TestReader(RDReportDefinition& report, size_t row) : DSRecordReader(report), row(row) {}

  size_t row;
  std::map<const RDFieldDefinition*, ValueBytes> values;

  ErrorCode GetValue(RDFieldDefinition& field, RecordSlot slot, Ref<DSDataValue>& value) override {
    value = nullptr;
    const size_t at = row + size_t(slot) - size_t(RecordSlot::Current);
    ValueBytes bytes;
    if (auto given = values.find(&field); given != values.end()) {
      bytes = given->second;
    } else if (field.IsDatabaseField()) {
      auto& database = static_cast<TestDatabase&>(GetReportDefinition().GetDatabaseDefinition());
      auto& column = database.column(field.GetFormulaName()).values;
      if (at < column.size()) bytes = column[at];
    } else if (auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(&field)) {
      if (auto e = formula->Evaluate({this})) return e;
      bytes = ValueBytes::Copy(field.GetValueType(), formula->GetResultData());
    } else if (auto* parameter = dynamic_cast<RDPromptingVarFieldDefinition*>(&field)) {
      if (const ValueBytes* first = parameter->GetNthDefaultValue(0)) bytes = *first;
    }
    if (!bytes.IsNull()) value = makeRef<DSCachedDataValue>(&field, std::move(bytes));
    return 0;
  }
  bool IsFirstRecord() const override { return row == 0; }
  bool IsLastRecord() const override { return row + 1 >= TestDatabase::kRows; }
};

class TestReport {
 public:
  struct Empty {};  // a document that is to be read into

  explicit TestReport(Empty) : document_(makeKept<Document>(*this)) {
    DBDatabaseDefinition::SetFactory([](RDReportDocument&) -> std::unique_ptr<DBDatabaseDefinition> {
      return std::make_unique<TestDatabase>();
    });
  }
  TestReport() : TestReport(Empty{}) {
    if (!document_->ResetReportDefinition()) throw std::runtime_error("no storage");
    must(definition().Initialize(nullptr, std::make_unique<UnPrinter>(), true));
    must(definition().FinishLoading());
    changes.clear();
    document_->SetModified(false);
  }
  TestReport(const TestReport&) = delete;

  std::vector<int32_t> changes;                          // the codes that the document got
  std::function<void(int32_t, QMChangeData*)> onChange;  // for a look at the notices
  std::vector<ErrorCode> errors;                         // that were reported to it

  RDReportDocument& document() const { return *document_; }
  RDReportDefinition& definition() const { return *document_->GetReportDefinition(); }
  RDFieldManager& fields() const { return definition().GetFieldManager(); }
  TestDatabase& database() const { return static_cast<TestDatabase&>(definition().GetDatabaseDefinition()); }
  RDSection& details() const { return *definition().GetSection(AreaKind::Detail); }
  Ref<TestReader> reader(size_t row = 0) const { return makeRef<TestReader>(definition(), row); }
  bool sent(int32_t code) const { return std::count(changes.begin(), changes.end(), code) > 0; }

  // ---- Fields. None has a use yet.
  RDFieldDefinition& field(std::string_view formulaName) const {  // "Orders.Amount", "@Net", "?Since"
    RDFieldDefinition* found = nullptr;
    must(fields().FindFieldByName(formulaName, found));
    if (!found) throw std::out_of_range(std::string(formulaName));
    return *found;
  }
  RDFormulaFieldDefinition& addFormula(std::string name, std::string text, const FormulaRole& role = {}) {
    RDFormulaFieldDefinition* formula = nullptr;
    must(fields().AddFormulaField(std::move(name), role, formula));
    formula->SetFormulaText(std::move(text));
    return *formula;
  }
  // For a format's SetFormula: kNumberAttribute, kFlagAttribute or kTextAttribute.
  RDFormulaFieldDefinition* conditional(int32_t attribute, std::string text,
                                        RDFieldDefinition* shown = nullptr) {
    return &addFormula(std::string(kUnnamedFormula), std::move(text),
                       {FLFormulaKind::Format, attribute, FormulaName::None, shown});
  }
  RDPromptingVarFieldDefinition& addParameter(std::string name, FieldType type,
                                              const ParameterSettings& settings = {}) {
    RDPromptingVarFieldDefinition* parameter = nullptr;
    must(fields().AddParameterField(std::move(name), type, settings, parameter));
    return *parameter;
  }
  RDSummaryFieldDefinition& summary(RDFieldDefinition& of, uint16_t level = 0,
                                    VRSummaryType operation = vrSTSum) {
    RDSummaryFieldDefinition* made = nullptr;
    must(fields().GetGroupSummaryField(definition().GetAreaPairForLevel(level), {&of, operation}, made));
    return *made;
  }

  RDGroupAreaPair& addGroup(RDFieldDefinition& on, int32_t condition = 0,
                            VRSortDirection order = vrAscendingOrder) {
    auto& group = definition().InsertGroupAreaPair(
        std::make_unique<RDGroupAreaPair>(definition().GetNumberOfGroups(), &definition()));
    group.SetGroupCondition(RDGroupOptions(&on, condition, order));
    return group;
  }

  // ---- Records, with a stream that knows this report
  template <class F>
  ErrorCode write(std::string& bytes, F&& writeTo, uint16_t format = CurrentFormat) const {
    QMMemFile file;
    QMTSLVStream stream(&file, 0x700, format);
    stream.document = document_.get();
    stream.PrefixStrings = true;
    if (auto e = writeTo(stream)) return e;
    must(stream.BeginRecord(QMTSLVStream::kEndOfContents, 0x700, 0));
    must(stream.EndRecord());
    must(stream.Flush());
    bytes = file.GetBytes();
    return 0;
  }
  template <class F>
  ErrorCode read(std::string bytes, F&& readFrom) const {
    QMMemFile file(std::move(bytes));
    QMTSLVStream stream(&file, 0x700);
    stream.document = document_.get();
    return guarded([&] { return readFrom(stream); });
  }
  std::string save() const {  // the definition's records
    std::string bytes;
    must(write(bytes, [&](QMTSLVStream& stream) { return definition().SaveTSLV(stream); }));
    return bytes;
  }
  ErrorCode load(std::string bytes) {  // into an Empty one
    auto loadFrom = [&](QMTSLVStream& stream) {
      return RDReportDefinition::LoadTSLV(*document_, stream);
    };
    if (auto e = read(std::move(bytes), loadFrom)) return e;
    return definition().FinishLoading();
  }
  std::unique_ptr<TestReport> reread() const {
    auto copy = std::make_unique<TestReport>(Empty{});
    must(copy->load(save()));
    return copy;
  }

 private:
  class Document : public RDReportDocument {
   public:
    explicit Document(TestReport& test) : test_(test) {}
    void UpdateAllViews(QMView*, int32_t code, QMChangeData* notice) override {
      test_.changes.push_back(code);
      if (test_.onChange) test_.onChange(code, notice);
    }
    bool ReportError(ErrorCode code) override {
      test_.errors.push_back(code);
      return true;
    }

   private:
    TestReport& test_;
  };
  Kept<Document> document_;
};

}  // namespace vr
