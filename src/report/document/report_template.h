// Makes reports, and knows what their files are called.
#pragma once
#include <atomic>

#include "report/document/report_document.h"

namespace vr {

class RDReportDocTemplate {
 public:
  // The lines of the text documentStrings, in their order.
  enum DocString { WindowTitle, DocName, FileNewName, FilterName, FilterExtension, FileTypeId, FileTypeName };

  static RDReportDocTemplate& GetInstance();
  static std::string GetDocString(DocString);
  // The document has no definition yet: it is to be opened, or begun anew.
  Kept<RDReportDocument> CreateNewDocument() const { return CreateNewDocument(reportKind); }
  Kept<RDReportDocument> CreateNewDocument(int32_t kind) const;

  std::atomic<int32_t> reportKind = 0;  // the ReportKind of new reports
};

}  // namespace vr
