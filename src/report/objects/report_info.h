// What a report and its subreports need outside themselves, for programs that do not load the report. It is
// the stream "ReportInfo":
//
//   0   [2 { count, 3 { a table } ... }]   4 { count, names of user function libraries }
//   5 { uses ToWords }   6 { has objects of several lines }   7 { has charts }   8 { has maps }   1
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "framework/base/error.h"
#include "framework/base/object.h"

namespace vr {

class FLFormulaInterface;
class RDReportDefinition;
struct IStorage;

struct ReportContentKinds {
  bool multiLineObjects = false, charts = false, maps = false;
};
ReportContentKinds CollectObjectKinds(const RDReportDefinition&);

class ReportInfo {
 public:
  void AddDefinition(const RDReportDefinition&);
  ErrorCode AddLibrariesOf(FLFormulaInterface&);
  void AddTables(std::vector<std::unique_ptr<QMObject>>);  // each writes its fields in SaveTSLV
  void AddLibraryName(std::string);

  ErrorCode SaveToStream(QMTSLVStream&);
  ErrorCode WriteStream(IStorage&);

  bool usesNumberToWords = false, hasMultiLineObjects = false, hasCharts = false, hasMaps = false;

 private:
  std::vector<std::unique_ptr<QMObject>> tables_;
  std::vector<std::string> libraryNames_;
};

}  // namespace vr
