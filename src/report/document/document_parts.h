// What a report's document keeps for page formatting, and asks of views, the object model and
// the readers of other reports.
#pragma once
#include <functional>
#include <memory>

#include "framework/document.h"

namespace vr {

class DSDataSourceBase;
class DSReportParameters;
class QMChangeData;
class RDReportDocument;

// The pages of one data source with one set of parameters.
class ReportFormatter : public QMObject {
 public:
  virtual bool IsFor(const DSDataSourceBase*, const DSReportParameters*) const = 0;  // equal ones will do
  virtual void DiscardPages(bool alsoStates) = 0;   // the first page keeps its state
  virtual bool FlushPagesUnlessDataAreReady() = 0;  // false: they are ready
};
std::unique_ptr<ReportFormatter> createReportFormatter(RDReportDocument&, DSDataSourceBase&,
                                                       DSReportParameters*);

// The first view of a main report has a say in what becomes of saved data.
class ReportView : public QMView {
 public:
  virtual bool AcceptsLoadedData() = 0;
  virtual bool AcceptsSavedData(bool olderFormat) = 0;
  virtual bool AcceptsReadingForSave(bool begins) = 0;  // asked before, and after

 protected:
  ~ReportView() = default;
};

// Reports from before version 5. error::notOlderReport: it is none, and nothing has changed.
ErrorCode importOlderReportFile(RDReportDocument&, const std::string& path, bool withoutData);
ErrorCode importOlderReportStorage(RDReportDocument&, IStorage&, bool withoutData);
ErrorCode checkSubreportsForReimport(RDReportDocument&);
ErrorCode loadCustomizedInstances(RDReportDocument&);  // from "ObjectInstancesStream"

// Shows a notice as the object that sinks expect with this code, or as none, for as long as `tell` runs.
void withClientNotice(RDReportDocument&, int32_t code, QMChangeData&,
                      const std::function<void(IUnknown*)>& tell);
// Sections and objects are members of the main report: they have come, gone or got a new name.
void updateReportMembers(RDReportDocument&, int32_t code, QMChangeData&);

}  // namespace vr
