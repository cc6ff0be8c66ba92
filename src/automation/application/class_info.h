// A report as a type: the interface IReport with a member for each section and object of the report, by which
// programs in a host name them.
#pragma once
#include "platform/com/interfaces.h"
#include "platform/com/object.h"
#include "platform/com/type_info.h"
#include "report/document/report_document.h"

namespace vr {

struct IProvideDynamicClassInfo : IProvideClassInfo {
  static constexpr GUID iid{"468CFB80-B4F9-11CF-80DD-00AA00614895"};
  // Both results may be null. The cookie is another one after each change of the members.
  virtual HRESULT GetDynamicClassInfo(ITypeInfo**, uint32_t* cookie) = 0;
  virtual HRESULT FreezeShape() = 0;
};

class ReportClassInfo : public Part<RDReportDocument, IProvideDynamicClassInfo> {
 public:
  using Part::Part;
  // Answers REGDB_E_KEYMISSING unless the component through which hosts show reports is registered.
  HRESULT GetClassInfo(ITypeInfo**) override;
  HRESULT GetDynamicClassInfo(ITypeInfo**, uint32_t* cookie) override;
  HRESULT FreezeShape() override { return S_OK; }  // does nothing: members may change all the same
  void MembersChanged(uint32_t changes);           // see HostParts

 private:
  std::shared_ptr<const Type> build();
  std::shared_ptr<const Type> built_;  // null while it is out of date
  bool wasBuilt_ = false;
  uint32_t changes_ = 0;
  GUID interfaceId_, classId_;
};

}  // namespace vr
