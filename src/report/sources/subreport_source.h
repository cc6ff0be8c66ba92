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
  bool direct = false;      // For a file of the older format, which has only the selected records, in order.
};

// The subreport's parameters, with what its links take from the reader's record. Every failure is
// error::parameterValuesNotFound.
ErrorCode UpdateSubreportParameters(const RDSubreportObject&, const DSReportParameters&,
                                    DSRecordReader& parent, std::unique_ptr<DSDataSourceParameters>&);

struct SubreportReading {
  bool readMissing = true;  // If not, only a data source that has its records will do.
  bool direct = false;      // as for InstanceRun
  bool keep = true;         // If not, its records go with its last user, unless they have raised an alert.
};

// Finds or makes the data source, reads it if it must, and adds it to the children of the reader's. Answers
// null if it is not ready. Failures have the code error::subreportDataNotRead. One that is not kept may have
// no user yet. `linked` is what UpdateSubreportParameters has given.
ErrorCode BuildSubreportSource(const RDSubreportObject&, const DSDataSourceParameters& linked,
                               DSRecordReader& parent, SubreportReading, DSDataSourceBase*&);
ErrorCode BuildSubreportSource(const RDSubreportObject&, const DSReportParameters&, DSRecordReader& parent,
                               SubreportReading, DSDataSourceBase*&);

// The same for a run. It makes no data source for a subreport on demand, which is ready without one.
ErrorCode PrepareSubreportSource(const RDSubreportObject&, const InstanceRun&, DSRecordReader& parent,
                                 bool& ready);

}  // namespace vr
