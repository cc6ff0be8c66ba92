#include "automation/report/report_body.h"

#include "automation/report/report.h"
#include "platform/base/text.h"
#include "report/document/report_document.h"

namespace vr {

CCmdTarget& ReportBody::counted() {
  return report_;
}

HRESULT ReportBody::admits(Need need) const {
  return reportAdmits(&report_, need);
}

ComPtr<IApplication> ReportBody::Application() const {
  return static_cast<ReportBody&>(report_.GetMainReport().GetFaces()).application;
}

HRESULT reportMemberId(const ServedBody& body, const char16_t* name, int32_t* id) try {
  return body.document()->GetDispatchIdOfName(fromUtf16(name), *id);
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

HRESULT reportMember(const ServedBody& body, int32_t id, VARIANT* result) try {
  QMNamedObjectWithProxy* member = body.document()->FindMember(id);
  if (!member) return DISP_E_MEMBERNOTFOUND;
  if (!result) return S_OK;
  VariantInit(result);
  IDispatch* object = member->GetIDispatch(/*addRef=*/true);
  if (!object) return E_OUTOFMEMORY;
  result->vt = VT_DISPATCH;
  result->pdispVal = object;
  return S_OK;
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}

std::unique_ptr<ReportFaces> createReportFaces(RDReportDocument& report) {
  return std::make_unique<CMReport>(report);
}

}  // namespace vr
