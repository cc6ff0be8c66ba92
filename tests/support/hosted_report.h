// A report as a host makes it, which knows only its class.
#pragma once
#include "platform/com/interfaces.h"
#include "report/sources/parameters.h"
#include "support/page_words.h"

namespace vr {

inline constexpr GUID kReportClass{"846B7490-93DE-11D4-8C9F-00A0C9B7E1C1"},
    kApplicationClass{"846B74B8-93DE-11D4-8C9F-00A0C9B7E1C1"};

// As other programs do it, through the library's entry point. What fails throws.
ComPtr<IUnknown> createByClass(const GUID& clsid);
// The document behind any interface of a report.
RDReportDocument& documentOf(IUnknown* report);

// The words on its pages, with the data that it was saved with.
std::string pagesOf(RDReportDocument&);

class HostedReport {
 public:
  const ComPtr<IUnknown> object = createByClass(kReportClass);
  const ComPtr<IPersistStorage> storage = object.as<IPersistStorage>();
  const ComPtr<IPersistStreamInit> stream = object.as<IPersistStreamInit>();

  RDReportDocument& document() const { return documentOf(object.get()); }
  std::string pages() { return pagesOf(document()); }
};

}  // namespace vr
