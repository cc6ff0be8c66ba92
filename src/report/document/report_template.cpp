/*
 * Makes empty reports of a requested kind and picks single lines out of a text resource.
 */
#include "report/document/report_template.h"

#include "framework/app/message.h"
#include "text_ids.h"

namespace vr {

RDReportDocTemplate& RDReportDocTemplate::GetInstance() {
  static RDReportDocTemplate instance;
  return instance;
}

std::string RDReportDocTemplate::GetDocString(DocString which) {
  const std::string lines = resourceText(textId::documentStrings);
  size_t start = 0;
  for (int i = 0; i < which; ++i) {
    // For "a\nb\nc" and which = 1, start becomes 2 and the result is "b". Too few lines give an
    // empty string.
    start = lines.find('\n', start);
    if (start++ == std::string::npos) return {};
  }
  return lines.substr(start, lines.find('\n', start) - start);
}

Kept<RDReportDocument> RDReportDocTemplate::CreateNewDocument(int32_t kind) const {
  auto document = makeKept<RDReportDocument>();
  document->reportKind = kind;
  return document;
}

}  // namespace vr
