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

void must(ErrorCode code);

// A new subreport without page areas, which no object shows yet.
RDReportDefinition& addSubreport(RDReportDocument& parent);

// Stands at one row. It computes formulas, gives parameters their first default value, and other fields what
// `values` has for them.
class TestReader : public DSRecordReader {
 public:
  TestReader(RDReportDefinition& report, size_t row) : DSRecordReader(report), row(row) {}

  size_t row;
  std::map<const RDFieldDefinition*, ValueBytes> values;

  ErrorCode GetValue(RDFieldDefinition& field, RecordSlot slot, Ref<DSDataValue>& value) override;
  bool IsFirstRecord() const override { return row == 0; }
  bool IsLastRecord() const override { return row + 1 >= TestDatabase::kRows; }
};

class TestReport {
 public:
  struct Empty {};  // A document that is to be read into. Its storage has the stream of the two tables.

  explicit TestReport(Empty);
  TestReport();
  TestReport(const TestReport&) = delete;

  std::vector<int32_t> changes;                          // the codes that the document got
  std::function<void(int32_t, QMChangeData*)> onChange;  // for a look at the notices
  std::vector<ErrorCode> errors;                         // that were reported to it

  RDReportDocument& document() const { return *document_; }
  RDReportDefinition& definition() const { return *document_->GetReportDefinition(); }
  RDFieldManager& fields() const { return definition().GetFieldManager(); }
  TestDatabase database() const { return TestDatabase(definition().GetDatabaseDefinition()); }
  RDSection& details() const { return *definition().GetSection(AreaKind::Detail); }
  Ref<TestReader> reader(size_t row = 0) const { return makeRef<TestReader>(definition(), row); }
  bool sent(int32_t code) const { return std::count(changes.begin(), changes.end(), code) > 0; }

  // ---- Fields. None has a use yet.
  RDFieldDefinition& field(std::string_view formulaName) const;  // "Orders.Amount", "@Net", "?Since"
  RDFormulaFieldDefinition& addFormula(std::string name, std::string text, const FormulaRole& role = {});
  // For a format's SetFormula: kNumberAttribute, kFlagAttribute or kTextAttribute.
  RDFormulaFieldDefinition* conditional(int32_t attribute, std::string text,
                                        RDFieldDefinition* shown = nullptr);
  RDPromptingVarFieldDefinition& addParameter(std::string name, FieldType type,
                                              const ParameterSettings& settings = {});
  RDSummaryFieldDefinition& summary(RDFieldDefinition& of, uint16_t level = 0,
                                    VRSummaryType operation = vrSTSum);

  RDGroupAreaPair& addGroup(RDFieldDefinition& on, int32_t condition = 0,
                            VRSortDirection order = vrAscendingOrder);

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
  std::string save() const;           // the definition's records
  ErrorCode load(std::string bytes);  // into an Empty one
  std::unique_ptr<TestReport> reread() const;

 private:
  class Document : public RDReportDocument {
   public:
    explicit Document(TestReport& test) : test_(test) {}
    using RDReportDocument::StartNewDocument;
    void UpdateAllViews(QMView*, int32_t code, QMChangeData* notice) override;
    bool ReportError(ErrorCode code) override;

   private:
    TestReport& test_;
  };
  Kept<Document> document_;
};

}  // namespace vr
