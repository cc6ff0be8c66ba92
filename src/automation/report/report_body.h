// The ground of what a report's document offers to its clients:
//
//   class CMReport : public Faces<CMReport, ReportBody, IReport> { ... };
//
// createReportFaces makes it. It lives as long as the document, which its clients count.
#pragma once
#include "automation/application/host_parts.h"
#include "automation/pages/viewer_parts.h"
#include "automation/served/served.h"
#include "model/IApplication.h"
#include "model/IReport.h"
#include "report/needs/automation.h"

namespace vr {

class ReportBody : public ReportFaces, public ServedBody {
 public:
  explicit ReportBody(RDReportDocument& report)
      : host(createHostParts(report)), report_(report), viewers_(createViewerParts(report)) {}
  CCmdTarget& counted() override;
  HRESULT admits(Need) const override;
  RDReportDocument* document() const override { return &report_; }
  void* findPart(const GUID& iid) override {
    if (void* found = host->find(iid)) return found;
    if (void* found = viewers_->find(iid)) return found;
    return designer_.find(*this, iid);
  }
  std::vector<CConnectionPoint*> connectionPoints() override { return viewers_->connectionPoints(); }
  ComPtr<IApplication> Application() const;  // the main report's

  ComPtr<IApplication> application;  // Only a main report has one, once it is opened or new.
  const std::unique_ptr<HostParts> host;

 private:
  RDReportDocument& report_;
  const std::unique_ptr<ViewerParts> viewers_;
  DesignerFaces designer_;
};

// The id of a section or an object of the report; DISP_E_UNKNOWNNAME when none has the name.
HRESULT reportMemberId(const ServedBody&, const char16_t* name, int32_t* id);
// The section or object with the id; DISP_E_MEMBERNOTFOUND when there is none. The result may be null.
HRESULT reportMember(const ServedBody&, int32_t id, VARIANT* result);

// The report's sections and objects are members beside those that its interface declares. Any call of such a
// member hands out the object.
template <class Declared>
class WithReportMembers : public Declared {
 public:
  using Declared::Declared;
  HRESULT GetIDsOfNames(const GUID& iid, const char16_t* const* names, uint32_t count, uint32_t lcid,
                        int32_t* ids) override {
    const HRESULT found = Declared::GetIDsOfNames(iid, names, count, lcid, ids);
    return found == DISP_E_UNKNOWNNAME && count == 1 ? reportMemberId(this->served(), *names, ids) : found;
  }
  HRESULT Invoke(int32_t id, const GUID& iid, uint32_t lcid, uint16_t flags, DISPPARAMS* arguments,
                 VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) override {
    const HRESULT called = Declared::Invoke(id, iid, lcid, flags, arguments, result, exception, badArgument);
    return called == DISP_E_MEMBERNOTFOUND ? reportMember(this->served(), id, result) : called;
  }
};
template <class Body>
struct FaceOf<IReport, Body> {
  using type = WithReportMembers<Served<IReport, Body>>;
};

}  // namespace vr
