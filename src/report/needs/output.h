// What a report's document asks of page formatting.
#pragma once
#include <memory>

#include "framework/base/object.h"

namespace vr {

class DSDataSourceBase;
class DSReportParameters;
class RDReportDocument;

// The pages of one data source with one set of parameters.
class ReportFormatter : public QMObject {
 public:
  virtual bool IsFor(const DSDataSourceBase*, const DSReportParameters*) const = 0;  // Equal ones will do.
  virtual bool HasLostData() const = 0;  // Its data source has gone, so nobody finds it any more.
  virtual bool HasBegun() const = 0;     // Whether there are pages, or rows have been handed out.
  // Drops the formatted pages. `alsoStates` drops the noted states too, with which pages begin, but for that
  // of the first page.
  virtual void DiscardPages(bool alsoStates) = 0;
  // Makes the report's preview picture from the first page, if that is there. Does nothing, and answers
  // false, for the data of a subreport or of a drill-down.
  virtual bool FlushPagesUnlessDataAreReady() = 0;
};
std::unique_ptr<ReportFormatter> createReportFormatter(RDReportDocument&, DSDataSourceBase&,
                                                       DSReportParameters*);

}  // namespace vr
