/*
 * Keeps the links between data sources that use one another and the alerts that their records have
 * raised, and carries both to and from saved data. A link to a child, parent or attached source
 * joins a dependency with a use: link takes both, unlink gives both up, and the Release that drops
 * the last use has the manager remove the data source. News of a deletion comes back through
 * OnDependencyChanged, where the dependent gives up its link. A run begins with UpdateRunNumber,
 * because ReleaseChildren tells children of earlier runs by that number. The watch, hold and use
 * classes at the end keep a pointer that clears itself when its target goes.
 */
#include "report/sources/data_source_base.h"

#include "framework/objects/record_form.h"
#include "platform/storage/storage.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_alert.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

struct Links {
  struct Child {
    uint32_t subreport = 0;
    int16_t place = -1;
  };
  std::vector<Child> children;
  std::vector<std::string> alerts, messages;
};

// Serves both directions: SaveLinks and LoadLinks pass the same form, so the order of the fields
// here is the order in the stream.
ErrorCode transferChildren(FieldSink& sink, Links& links) {
  return TransferList(sink, links.children, As::Word, [&](Links::Child& child) {
    if (auto e = TransferValue(sink, child.subreport, As::DWord)) return e;
    return TransferValue(sink, child.place, As::Short);
  });
}

// One for each alert, which has only that of the last run. Other readers pass over them.
ErrorCode transferMessages(FieldSink& sink, Links& links) {
  // The stream holds no count of messages, so the alerts must have been transferred before. On
  // reading, this makes one empty slot for each alert name; on writing, the sizes already agree.
  links.messages.resize(links.alerts.size());
  for (std::string& message : links.messages)
    if (auto e = sink.Text(message)) return e;
  return 0;
}

constexpr Step<Links> kLinkSteps[] = {
    call<transferChildren>(),
    constant<0>(As::Short, {.group = 1}),
    valueList<&Links::alerts, As::Text>(As::Word, {.group = 1}),
    call<transferMessages>({.group = 2}),
};
constexpr RecordForm<Links> kLinkForm{66, kSourceRecordVersion, 4, kLinkSteps};

}  // namespace

DSDataSourceBase::DSDataSourceBase(RDFormattedReport& report, const DSDataSourceParameters& parameters)
    : document_(report.GetDefinition().GetDocument()),
      report_(&report),
      parameters_(std::make_unique<DSDataSourceParameters>(parameters)) {}

DSDataSourceBase::~DSDataSourceBase() {
  ++keep;  // Dependents release their uses now, and the last one must not delete it again.
  NotifyDependents(HintDeleted);
  while (!children_.empty()) {
    DSDataSourceBase* child = children_.back();
    // The entry leaves the list before its use is released, so whatever the release sets off finds
    // a list without it.
    children_.pop_back();
    unlink(child);
  }
  unlink(attached_);
  unlink(parent_);
}

DSDataSourceManager* DSDataSourceBase::GetDataSourceManager() const {
  return document_->GetDataSourceManager();
}

void DSDataSourceBase::SetParameters(const DSDataSourceParameters& parameters) {
  // The copy is finished before the old parameters go, since it still takes their database values.
  auto own = std::make_unique<DSDataSourceParameters>(parameters);
  own->TakeDatabaseValuesOf(*parameters_);
  parameters_ = std::move(own);
}

DSDataSourceParameters DSDataSourceBase::GetParametersToStore() const {
  const DSDataSourceBase* whole = this;
  while (const DSDataSourceBase* above = whole->attached_ ? whole->attached_ : whole->parent_) whole = above;
  return whole->HasSavedData() ? parameters_->WithDatabaseValuesOf(*whole->parameters_) : *parameters_;
}

uint16_t DSDataSourceBase::GetBaseLevel() const {
  if (GetDepth()) return GetDepth();
  return IsDrillDownSource() ? parameters_->GetDrillDownParameters()->groupLevel : 0;
}

DSDataSourceBase* DSDataSourceBase::GetEffectiveSource() {
  return HasAlerts() && attached_ ? attached_ : this;
}

void DSDataSourceBase::SetCancelled(bool cancelled, CancelScope scope) {
  cancelled_ = cancelled;
  if (scope == CancelScope::WithChildren)
    for (DSDataSourceBase* child : children_) child->SetCancelled(cancelled, CancelScope::WithChildren);
}

// ---- Uses, and other data sources

void DSDataSourceBase::Release() {
  // With 2 uses the count falls to 1 and nothing more happens; with 1 it falls to 0 and goes on,
  // unless keep is set. At 0 it returns at once, so the unsigned count cannot wrap.
  if (!uses_ || --uses_ || keep) return;
  // The users of these records could have no others.
  if (GetSourceKind() == SourceKind::Main && HasOnlyFormerRecords()) return;
  DSDataSourceManager* manager = GetDataSourceManager();
  if (!manager) return;
  // A group that could not be read does not take the records around it along, which may be those of a file.
  const DataSourceHold above(parent_ && parent_->HasSavedData() && !HasSavedData() ? parent_ : nullptr);
  // May delete this object, so no member may be touched afterwards. Its destructor releases the
  // parent, whose count the hold above keeps from reaching 0; the hold then ends with DropUse,
  // which removes nothing.
  manager->RemoveDataSource(*this);
}

void DSDataSourceBase::link(DSDataSourceBase& other) {
  other.AddDependent(this);
  other.AddUse();
}

void DSDataSourceBase::unlink(DSDataSourceBase*& place) {
  // The place is cleared first, so a notification that arrives during the release no longer finds
  // the link. The dependency ends before the use, as Release may delete the other one.
  if (DSDataSourceBase* other = std::exchange(place, nullptr)) {
    other->RemoveDependent(this);
    other->Release();
  }
}

size_t DSDataSourceBase::AddChild(DSDataSourceBase& child) {
  // Also renews the mark of a child that is already listed, which keeps it from being released as
  // one of an earlier run.
  child.addedInRun_ = runNumber_;
  // There may be thousands, and one that continues on the next page was added last.
  const auto latest = std::find(children_.rbegin(), children_.rend(), &child);
  // Turns the reverse position into an index: if b is found in {a, b, c}, the distance to rend is
  // 2, so the index is 1. No second use is taken.
  if (latest != children_.rend()) return children_.rend() - latest - 1;
  children_.push_back(&child);
  link(child);
  return children_.size() - 1;
}

void DSDataSourceBase::ReleaseChild(DSDataSourceBase& child) {
  DSDataSourceBase* released = &child;
  // Only a listed child has a use to give up; for any other, nothing happens.
  if (std::erase(children_, released)) unlink(released);
}

void DSDataSourceBase::ReleaseChildren(bool ofEarlierRunsOnly, const RDReportDocument* ofReport) {
  auto goes = [&](const DSDataSourceBase* child) {
    return (!ofReport || child->document_ == ofReport) &&
           (!ofEarlierRunsOnly || child->addedInRun_ < runNumber_);
  };
  // The end of one child may be that of others.
  for (size_t i = children_.size(); (i = std::min(i, children_.size())) > 0;) {
    // Unlinking can shrink the list by more than one, so the index is cut to the size before each
    // step. If index 4 of 5 goes and takes two others along, 2 are left and the next index is 1.
    DSDataSourceBase* child = children_[--i];
    if (!goes(child)) continue;
    children_.erase(children_.begin() + i);
    unlink(child);
  }
  // The whole report may still need what a group that was opened by itself does not.
  if (ofEarlierRunsOnly && (IsDrillDownSource() || HasAlerts())) return;
  for (int32_t i = 0; i < document_->GetSubreportCount(); ++i)
    if (DSDataSourceManager* manager = document_->GetSubreport(i)->GetDataSourceManager()) {
      manager->DropSourcesWithoutUsers();
      if (ofEarlierRunsOnly) manager->OnRunEnded();
    }
}

uint16_t DSDataSourceBase::UpdateRunNumber() {
  return runNumber_ = document_->BumpDataReadCounter();
}

void DSDataSourceBase::SetParentSource(DSDataSourceBase* parent) {
  if (parent == attached_) parent = nullptr;  // one link does for both
  if (parent == parent_) return;
  // The new parent is linked before the old one is released, because that release could otherwise
  // remove the new one if the old one was its last user.
  if (parent) link(*parent);
  DSDataSourceBase* before = std::exchange(parent_, parent);
  unlink(before);
}

void DSDataSourceBase::SetAttachedSource(DSDataSourceBase* source) {
  if (source == attached_) return;
  // The parent's link becomes the attached one: its use and dependency stay as they are, so there
  // is neither a link nor an unlink for it.
  if (source && source == parent_)
    parent_ = nullptr;
  else if (source)
    link(*source);
  DSDataSourceBase* before = std::exchange(attached_, source);
  unlink(before);
}

void DSDataSourceBase::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted) return;
  if (source == parent_) {
    SetParentSource(nullptr);
  } else if (source == attached_) {
    unlink(attached_);
    // Only a source with alerts or of the drill-down kind passes the deletion on to its own
    // dependents; others just lose the link.
    if (!HasAlerts() && GetSourceKind() != SourceKind::DrillDown) return;
    // This use keeps the object alive while its dependents release theirs. The Release at the end
    // may then delete it, so it must come last.
    AddUse();  // it has shown that one's records, so its users must let go too
    NotifyDependents(HintDeleted);
    Release();
  } else if (const auto child = std::find(children_.rbegin(), children_.rend(), source);
             child != children_.rend()) {
    DSDataSourceBase* gone = *child;
    // The base of a reverse iterator lies one past its element, hence the step back.
    children_.erase(child.base() - 1);
    unlink(gone);
  }
}

// ---- Alerts

bool DSDataSourceBase::AddTriggeredAlert(RDReportAlert& alert) {
  if (IsAlertTriggered(alert)) return false;
  raisedAlerts.push_back({Ref<RDReportAlert>(&alert)});
  return true;
}

bool DSDataSourceBase::RemoveTriggeredAlert(const RDReportAlert& alert, bool withChildren) {
  // Stops at the first data source that had the alert: if it was raised here, the children keep
  // theirs.
  if (std::erase_if(raisedAlerts, [&](auto& raised) { return raised.alert.get() == &alert; })) return true;
  return withChildren && std::ranges::any_of(children_, [&](DSDataSourceBase* child) {
           return child->RemoveTriggeredAlert(alert, true);
         });
}

bool DSDataSourceBase::IsAlertTriggered(const RDReportAlert& alert, bool withChildren) const {
  if (std::ranges::any_of(raisedAlerts, [&](auto& raised) { return raised.alert.get() == &alert; }))
    return true;
  return withChildren && std::ranges::any_of(children_, [&](const DSDataSourceBase* child) {
           return child->IsAlertTriggered(alert, true);
         });
}

RDReportAlert* DSDataSourceBase::GetTriggeredAlert(size_t index, bool withChildren) const {
  std::vector<RDReportAlert*> all;
  // The order is depth first: its own alerts, then those of the first child with all below it,
  // then the next child's.
  collectAlerts(all, withChildren);
  return index < all.size() ? all[index] : nullptr;
}

void DSDataSourceBase::collectAlerts(std::vector<RDReportAlert*>& all, bool withChildren) const {
  for (const RaisedAlert& raised : raisedAlerts) all.push_back(raised.alert.get());
  if (withChildren)
    for (const DSDataSourceBase* child : children_) child->collectAlerts(all, true);
}

// ---- Records

ErrorCode DSDataSourceBase::SaveKind(QMTSLVStream& stream) const {
  SourceHeader header{uint16_t(GetSourceKind()), HasAlerts()};
  return writeRecord(stream, header, kSourceHeaderForm);
}

ErrorCode DSDataSourceBase::SaveLinks(QMTSLVStream& stream) const {
  Links links;
  // Pointers cannot be stored, so a child is written as its subreport's number and its index
  // there, and an alert as its name.
  for (DSDataSourceBase* child : children_)
    links.children.push_back(
        {child->document_->GetSubdocumentNumber(), child->GetDataSourceManager()->GetStoredIndex(child)});
  for (const auto& [alert, message] : raisedAlerts) {
    links.alerts.push_back(alert->GetName());
    links.messages.push_back(message);
  }
  return writeRecord(stream, links, kLinkForm);
}

ErrorCode DSDataSourceBase::LoadLinks(QMTSLVStream& stream) {
  Links links;
  // A failed read returns before anything here has changed.
  if (auto e = readRecord(stream, links, kLinkForm, kDirectoryEnd)) return e;
  // The data sources of the subreports must be loaded before this, as a place that yields none is
  // passed over. A document that is itself a subreport links no children.
  for (auto [number, place] : links.children) {
    RDReportDocument* subreport = document_->IsSubreport() ? nullptr : document_->FindSubreportById(number);
    if (DSDataSourceBase* child =
            subreport ? subreport->GetDataSourceManager()->GetDataSourceAt(place) : nullptr)
      AddChild(*child);
  }
  raisedAlerts.clear();
  // Names that the definition no longer knows are dropped. An alert without a message slot takes
  // the message that the alert itself gives.
  for (size_t i = 0; i < links.alerts.size(); ++i)
    if (RDReportAlert* alert = report_->GetDefinition().FindReportAlert(links.alerts[i]))
      raisedAlerts.push_back({Ref<RDReportAlert>(alert), i < links.messages.size()
                                                             ? std::move(links.messages[i])
                                                             : alert->GetRaisedMessage()});
  return 0;
}

// ---- Watching

void DataSourceWatch::watch(DSDataSourceBase* source) {
  if (source_) source_->RemoveDependent(this);
  source_ = source;
  if (source_) source_->AddDependent(this);
}

void DataSourceWatch::OnDependencyChanged(QMObject*, int32_t hint, intptr_t) {
  if (hint == HintDeleted) watch(nullptr);
}

void DataSourceHold::Set(DSDataSourceBase* source) {
  // The new use is taken before the old one is dropped, so setting the same source again leaves
  // the count as it was.
  if (source) source->AddUse();
  if (get()) get()->DropUse();
  watch(source);
}

void DataSourceUse::Set(DSDataSourceBase* source) {
  DSDataSourceBase* before = get();
  if (source) source->AddUse();
  watch(source);
  // Comes last because it may delete the old source, which by now is no longer watched. For the
  // same source the count rises first, so it cannot reach 0 here.
  if (before) before->Release();
}

void DataSourceUse::OnDependencyChanged(QMObject*, int32_t hint, intptr_t) {
  // Goes through Set to give the use back as well. A source that loses its attached one sends this
  // hint while it still lives, and can only be removed once its users have let go.
  if (hint == HintDeleted) Set(nullptr);
}

}  // namespace vr
