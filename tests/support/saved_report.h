// Reports that go through their files with their data. What fails here throws.
//
//   Kept<FiledReport> report = FiledReport::sample(1000);   // two subreports, and data for all three
//   must(report->DoSave(path, true));
//   CHECK(FiledReport::open(path)->describe() == report->describe());
#pragma once
#include "report/document/report_tree.h"
#include "report/objects/subreport_object.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "support/test_report.h"

namespace vr {

RDFieldDefinition& fieldOf(RDReportDefinition& report, std::string_view formulaName);
RDReportObject& showField(RDSection& section, RDFieldDefinition& field);

class FiledReport : public RDReportDocument {
 public:
  static Kept<FiledReport> empty();
  // Orders from 0 on; now and then one has no customer, no notes or no photo.
  static Kept<FiledReport> sample(uint32_t rows);
  static Kept<FiledReport> open(const std::string& path, OpenMode mode = OpenToRead);

  RDReportDefinition& definition() const { return *GetReportDefinition(); }
  DSDataSourceManager& sources() const { return *GetDataSourceManager(); }
  TestDatabase database() const { return TestDatabase(definition().GetDatabaseDefinition()); }

  RDSubreportObject& addSubreport(std::string name);
  void addParameters();
  ErrorCode readAll();  // for the parameters, also its subreports
  static DSDataSourceBase& sourceFor(const DSDataSourceParameters&);
  static DSDataSourceBase& read(RDReportDocument&);  // without parameters

  // "Orders: 1000 records; Lines: 10 records; Notes:", from the saved data alone.
  std::string describe();
  static std::string sampleOf(uint32_t rows, const std::string& name = "Orders");
  static constexpr std::string_view kSampleWithoutData = "Orders:; Lines:; Notes:";

  bool ReportError(ErrorCode code) override;
  std::vector<ErrorCode> errors;
  Ref<DSReportParameters> parameters;
};

// ---- The streams of a storage

std::string streamNamed(IStorage& storage, std::string_view beginning);  // empty: there is none

std::string bytesOfStream(IStorage& storage, std::string_view beginning);

void replaceStream(IStorage& storage, const std::string& name, std::string_view bytes);

}  // namespace vr
