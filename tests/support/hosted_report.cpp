#include "support/hosted_report.h"

#include "automation/exports.h"
#include "platform/base/error.h"
#include "report/document/report_document.h"
#include "support/test_report.h"

namespace vr {

ComPtr<IUnknown> createByClass(const GUID& clsid) {
  ComPtr<IClassFactory> factory;
  ComPtr<IUnknown> object;
  HRESULT h = DllGetClassObject(clsid, IClassFactory::iid, factory.outVoid());
  if (succeeded(h)) h = factory->CreateInstance(nullptr, IUnknown::iid, object.outVoid());
  if (failed(h)) throw COleException(h);
  return object;
}

RDReportDocument& documentOf(IUnknown* report) {
  const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report).as<IUnknown>();
  return dynamic_cast<RDReportDocument&>(*identity);
}

std::string pagesOf(RDReportDocument& report) {
  Ref<DSReportParameters> parameters;
  must(DSReportParameters::Create(report, parameters, false));
  report.AddParameterSet(*parameters);
  return PageWords().ofReport(report);
}

}  // namespace vr
