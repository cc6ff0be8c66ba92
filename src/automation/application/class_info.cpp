/*
 * Describes a report as a class with a getter for each of its sections and objects. The
 * description is built when somebody first asks for it, and MembersChanged drops it, so that the
 * next request builds it anew. The count of changes is the cookie by which a host can tell that
 * the description it holds is out of date.
 */
#include "automation/application/class_info.h"

#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "model/IReportEvent.h"
#include "model/ISection.h"
#include "model/library.h"
#include "platform/base/guid.h"
#include "platform/com/type_builder.h"
#include "platform/system/registry.h"
#include "report/document/report_tree.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr HRESULT REGDB_E_KEYMISSING = hresult(0x80040152);
// The component through which hosts show reports.
constexpr char kViewerKey[] = "CLSID\\{b4741e10-45a6-11d1-abec-00a0c9274b91}\\InProcServer32";

ComPtr<ITypeInfo> describe(const Type& type) {
  ComPtr<ITypeInfo> info;
  if (const HRESULT h = typeInfo(type, info.out()); failed(h)) throw COleException(h);
  return info;
}

// The interface by which programs use a member: the default one of its class.
const Type& interfaceOf(const QMNamedObjectWithProxy& member) {
  // A member that is no report object is taken for a section.
  auto* object = dynamic_cast<const RDReportObject*>(&member);
  return object ? *object->kind().coclass->parts[0] : ISection::type;
}

}  // namespace

HRESULT ReportClassInfo::GetClassInfo(ITypeInfo** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  return registryText(HKEY_CLASSES_ROOT, kViewerKey, "") ? typeInfo(typeReport, out) : REGDB_E_KEYMISSING;
}

// Only a request for the type builds it. Asking for the cookie alone does not, and so does not
// start the count in MembersChanged either.
HRESULT ReportClassInfo::GetDynamicClassInfo(ITypeInfo** out, uint32_t* cookie) {
  if (out) *out = nullptr;
  return automationCall<IReport>([&] {
    if (out) {
      if (!built_) built_ = build();
      *out = describeType(built_).detach();
    }
    if (cookie) *cookie = changes_;
  });
}

// Reports that nobody has looked at in this way have no count to keep.
void ReportClassInfo::MembersChanged(uint32_t changes) {
  if (!wasBuilt_) return;
  built_ = nullptr;
  changes_ += changes;
}

std::shared_ptr<const Type> ReportClassInfo::build() {
  // The ids are made at the first build and kept, so that a later description still stands for the
  // same interface and class.
  if (!std::exchange(wasBuilt_, true)) {
    interfaceId_ = newGuid();
    classId_ = newGuid();
  }
  // The fixed members of IReport come first, then those of this report.
  TypeBuilder members("IReport", interfaceId_);
  members.addAll(*describe(IReport::type));
  forEachMember(owner, [&](const std::string& prefix, QMNamedObjectWithProxy& member) {
    members.add({.name = prefix + member.GetName(),
                 .id = owner.GetMemberId(member),
                 .kind = MemberGet,
                 .result = {.type = VT_DISPATCH, .meaning = describe(interfaceOf(member))}});
  });
  return members.buildClass("Report", classId_, describe(IReportEvent::type).get());
}

}  // namespace vr
