// What viewers name in their requests, and the ground of the interfaces that take them.
#pragma once
#include "automation/pages/view_text.h"
#include "model/IParameterValueInfos.h"
#include "platform/com/connection.h"

namespace vr {

class ViewerBody : public ServedBody {
 public:
  explicit ViewerBody(RDReportDocument& report) : report_(report) {}
  CCmdTarget& counted() override;
  HRESULT admits(Need need) const override { return reportAdmits(&report_, need); }
  RDReportDocument* document() const override { return &report_; }
  virtual void* findPart(const GUID&) { return nullptr; }  // Faces adds the interfaces.

 private:
  RDReportDocument& report_;
};

// E_INVALIDARG ends the call for a text that names no view.
ViewContext ViewFrom(const std::string& groupPath, const std::string& subreport = {});

// The values that a viewer gives for the report's parameters: none, or an IParameterValueInfos.
// DISP_E_TYPEMISMATCH for anything else.
class PromptingInfo {
 public:
  PromptingInfo() = default;
  PromptingInfo(ServedBody&, const VARIANT&);
  // Makes these values the report's current ones. A name that no parameter has is
  // error::invalidParameterValues.
  void Apply(RDReportDocument&) const;

 private:
  ComPtr<IParameterValueInfos> infos_;
};

}  // namespace vr
