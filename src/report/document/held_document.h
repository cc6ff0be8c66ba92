// A host that hears of a subreport may delete it. While this lives the document stays, but not its contents.
#pragma once
#include "report/document/report_document.h"

namespace vr {

class HeldDocument {
 public:
  explicit HeldDocument(RDReportDocument& document) : document_(&document) { document.Keep(); }
  bool HasLostContents() const { return !document_->GetDataSourceManager(); }

 private:
  const Kept<RDReportDocument> document_;
};

}  // namespace vr
