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
  virtual bool HasBegun() const = 0;                // Whether there are pages, or rows have been handed out.
  virtual void DiscardPages(bool alsoStates) = 0;   // the first page keeps its state
  virtual bool FlushPagesUnlessDataAreReady() = 0;  // Answers false if the data are ready.
};
std::unique_ptr<ReportFormatter> createReportFormatter(RDReportDocument&, DSDataSourceBase&,
                                                       DSReportParameters*);

}  // namespace vr
