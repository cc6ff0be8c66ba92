// The data source that a subreport has for one record of its parent. Records with the same link values share
// it.
#pragma once
#include "report/objects/report_object.h"

namespace vr {

class DSDataSourceBase;
class DSDataSourceParameters;
class DSRecordReader;
class DSReportParameters;
class RDSubreportObject;

// What a run wants of the objects that need records of their own.
struct InstanceRun {
  DSReportParameters& parameters;
  bool readMissing = true;  // If not, an instance without its records is not ready.
  bool direct = false;
};

// The subreport's parameters, with what its links take from the reader's record. Every failure is
// error::parameterValuesNotFound.
ErrorCode UpdateSubreportParameters(const RDSubreportObject&, const DSReportParameters&,
                                    DSRecordReader& parent, std::unique_ptr<DSDataSourceParameters>&);

// Finds the data source, reads it if it must, and adds it to the children of the reader's. A subreport on
// demand is ready without. Failures have the code error::subreportDataNotRead. Also: BuildSubreportSource.
ErrorCode PrepareSubreportSource(const RDSubreportObject&, const InstanceRun&, DSRecordReader& parent,
                                 bool& ready);

}  // namespace vr
