// A report as a host makes it, which knows only its class.
#pragma once
#include "client/handle.h"
#include "report/sources/parameters.h"
#include "support/page_words.h"

namespace vr {

// The document behind any interface of a report.
RDReportDocument& documentOf(IUnknown* report);

// The words on its pages, with the data that it was saved with, and the values that its parameters have now.
std::string pagesOf(RDReportDocument&);

class HostedReport {
 public:
  const client::Object object = client::createObject({"846B7490-93DE-11D4-8C9F-00A0C9B7E1C1"});
  const ComPtr<IPersistStorage> storage = ComPtr<IDispatch>(object.get()).as<IPersistStorage>();
  const ComPtr<IPersistStreamInit> stream = storage.as<IPersistStreamInit>();

  RDReportDocument& document() const { return documentOf(object.get()); }
  std::string pages() { return pagesOf(document()); }
};

}  // namespace vr
