// What a report's document keeps for page formatting and printing, and asks of the object model.
#pragma once
#include <functional>
#include <memory>

#include "framework/error.h"
#include "framework/object.h"

namespace vr {

class DSReportParameters;
class QMChangeData;
class RDReportDocument;

// The pages of one kind of data source with one set of parameters.
class ReportFormatter : public QMObject {
 public:
  virtual bool IsFor(int32_t kind,
                     const DSReportParameters*) const = 0;  // the same parameters, or equal ones
  virtual void DiscardPages(bool alsoStates) = 0;           // the first page keeps its state
  virtual bool FlushPagesUnlessDataAreReady() = 0;          // false: they are ready
};
ErrorCode createReportFormatter(RDReportDocument&, int32_t kind, DSReportParameters*, bool option,
                                std::unique_ptr<ReportFormatter>&);

// Prints and exports.
class ReportJob : public QMObject {};
ErrorCode createReportJob(RDReportDocument&, std::unique_ptr<ReportJob>&);

// Shows a notice as the object that sinks expect with this code, or as none, for as long as `tell` runs.
void withClientNotice(RDReportDocument&, int32_t code, QMChangeData&,
                      const std::function<void(IUnknown*)>& tell);
// Sections and objects are members of the main report: they have come, gone or got a new name.
void updateReportMembers(RDReportDocument&, int32_t code, QMChangeData&);

}  // namespace vr
