// Sections and objects as members of their report: clients reach them by their names, as properties of the
// report's COM object. An id is kept with its object, also in files; the main report knows whose it is by the
// name, so no pointer outlives its object.
#include "model/IReport.h"
#include "platform/base/text.h"
#include "report/bands/placed_objects.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_tree.h"
#include "report/needs/automation.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

constexpr int32_t kNoId = -1;
constexpr int32_t kLastModelId = 0x10000000;  // ids of the object model lie below
constexpr char kWithin = '_';                 // between a subreport's name and that of its member

bool isOfReport(int32_t id) {
  return std::any_of(IReport::type.members, IReport::type.members + IReport::type.count,
                     [=](const Member& member) { return member.id == id; });
}

// The name by which the main report knows a member of itself or of a subreport.
std::string nameOfMember(const RDReportDocument& main, QMNamedObjectWithProxy& member) {
  const auto* document = static_cast<const RDReportDocument*>(member.GetDocument());
  if (document == &main) return member.GetName();
  RDSubreportObject* shown = FindSubreportObjectForDocument(*main.GetReportDefinition(), *document);
  return (shown ? shown->GetName() : "") + kWithin + member.GetName();
}

}  // namespace

void forEachMember(const RDReportDocument& report, const VisitMember& visit) {
  auto visitReport = [&](const std::string& prefix, const RDReportDocument* shown) {
    const RDReportDefinition* definition = shown ? shown->GetReportDefinition() : nullptr;
    if (!definition) return;
    for (RDSection* section : definition->GetSections()) {
      visit(prefix, *section);
      for (auto& object : section->GetObjects()) visit(prefix, *object);
    }
  };
  visitReport("", &report);
  if (!report.GetReportDefinition()) return;
  for (RDSubreportObject* subreport : report.GetReportDefinition()->GetSubreportObjects())
    visitReport(subreport->GetName() + kWithin, subreport->GetSubreportDocument());
}

void* RDReportDocument::findPart(const GUID& iid) {
  void* part = Parts::findPart(iid);
  return part ? part : GetFaces().findPart(iid);
}

std::vector<CConnectionPoint*> RDReportDocument::connectionPoints() {
  std::vector<CConnectionPoint*> all{&events_, &changes_};
  std::ranges::copy(GetFaces().connectionPoints(), std::back_inserter(all));
  return all;
}

ReportFaces& RDReportDocument::GetFaces() {
  if (!faces_) faces_ = createReportFaces(*this);
  return *faces_;
}

HRESULT RDReportDocument::GetDispatchIdOfName(std::string_view name, int32_t& id) {
  const std::u16string wide = toUtf16(name);
  const char16_t* names[] = {wide.c_str()};
  const HRESULT found = idsOfNames(IReport::type, names, 1, &id);
  if (found != DISP_E_UNKNOWNNAME) return found;
  QMNamedObjectWithProxy* member = findMemberByName(name);
  if (!member) return DISP_E_UNKNOWNNAME;
  id = GetMemberId(*member);
  return S_OK;
}

QMNamedObjectWithProxy* RDReportDocument::findMemberByName(std::string_view name) const {
  QMNamedObjectWithProxy* found = FindNamedObject(name);
  const size_t end = name.find(kWithin);
  if (!found && end != name.npos) {
    auto* subreport = dynamic_cast<RDSubreportObject*>(FindNamedObject(name.substr(0, end)));
    const RDReportDocument* inside = subreport ? subreport->GetSubreportDocument() : nullptr;
    if (inside) found = inside->FindNamedObject(name.substr(end + 1));
  }
  const bool isMember = dynamic_cast<RDSection*>(found) || dynamic_cast<RDReportObject*>(found);
  return isMember ? found : nullptr;
}

int32_t RDReportDocument::GetMemberId(QMNamedObjectWithProxy& member) {
  RDReportDocument& main = GetMainReport();
  if (member.dispatchId != kNoId && main.FindMember(member.dispatchId) == &member) return member.dispatchId;
  if (!main.lastMemberId_) main.listMembers();
  member.dispatchId = ++main.lastMemberId_;
  main.memberNames_[member.dispatchId] = nameOfMember(main, member);
  return member.dispatchId;
}

QMNamedObjectWithProxy* RDReportDocument::FindMember(int32_t id) {
  RDReportDocument& main = GetMainReport();
  auto known = [&]() -> QMNamedObjectWithProxy* {
    const auto name = main.memberNames_.find(id);
    QMNamedObjectWithProxy* member =
        name == main.memberNames_.end() ? nullptr : main.findMemberByName(name->second);
    return member && member->dispatchId == id ? member : nullptr;
  };
  QMNamedObjectWithProxy* member = known();
  if (!member) {
    main.listMembers();
    member = known();
  }
  return member && (!IsSubreport() || member->GetDocument() == this) ? member : nullptr;
}

// Copies and imported reports bring ids that others have already: they get new ones when they are asked for.
void RDReportDocument::listMembers() {
  const auto known = std::exchange(memberNames_, {});
  lastMemberId_ = std::max(lastMemberId_, kLastModelId);
  // Members that had their ids before keep them; the others come second.
  for (const bool wasKnown : {true, false})
    forEachMember(*this, [&](const std::string& prefix, QMNamedObjectWithProxy& member) {
      if (member.dispatchId == kNoId) return;
      std::string name = prefix + member.GetName();
      const auto before = known.find(member.dispatchId);
      if ((before != known.end() && before->second == name) != wasKnown) return;
      if (isOfReport(member.dispatchId) ||
          !memberNames_.try_emplace(member.dispatchId, std::move(name)).second)
        member.dispatchId = kNoId;
      else
        lastMemberId_ = std::max(lastMemberId_, member.dispatchId);
    });
}

}  // namespace vr
