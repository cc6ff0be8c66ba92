/*
 * Gives a report the interfaces through which a host stores it, places it and asks for its type.
 * ReportHostParts owns one part for each of these jobs, and its find hands out the part that
 * serves a wanted interface. Loading and saving run through hostCall, and both begin methods give
 * the report its application before they fill it. News of changed members comes in through the
 * functions at the end and goes on to the class info, which then drops its description.
 */
#include "automation/application/host_parts.h"

#include "automation/application/application.h"
#include "automation/application/class_info.h"
#include "automation/application/streamed_report.h"
#include "automation/report/report_body.h"
#include "model/library.h"
#include "platform/ole/server.h"
#include "platform/storage/storage.h"
#include "platform/system/private_folder.h"
#include "report/definition/change.h"
#include "report/document/kept_tables.h"
#include "report/document/report_use.h"
#include "report/needs/automation.h"

namespace vr {
namespace {

constexpr HRESULT CO_E_ALREADYINITIALIZED = hresult(0x800401F1);

// A host saves and loads by itself, and others are served meanwhile.
template <class F>
HRESULT hostCall(RDReportDocument& report, F&& work) {
  // Declared outside the call, so that the use lasts until the work has ended and its outcome is
  // an HRESULT.
  const ReportUse use(report, ReportUse::Kind::Reading);
  return automationCall<IReport>(work);
}

template <class I>
class PersistPart : public Part<RDReportDocument, I> {
 public:
  using Part<RDReportDocument, I>::Part;
  HRESULT GetClassID(GUID* id) override { return answer(typeReport.iid, id); }
  // By the rules of COM, S_OK means that there are changes to save, and S_FALSE that there are
  // none.
  HRESULT IsDirty() override { return this->owner.IsModified() ? S_OK : S_FALSE; }
};

// ---- In a host's storage

class StoragePart : public PersistPart<IPersistStorage> {
 public:
  using PersistPart::PersistPart;

  HRESULT InitNew(IStorage* storage) override {
    return begin(storage, [&] { return owner.OnNewEmbedding(ComPtr<IStorage>(storage)); });
  }
  HRESULT Load(IStorage* storage) override {
    return begin(storage, [&]() -> ErrorCode {
      if (auto e = owner.OnOpenEmbedding(ComPtr<IStorage>(storage))) return e;
      // Formulas show the path, and tables are looked for beside it. Nobody else can put anything there.
      folder_.emplace();
      // Reached only after a load that succeeded. The path lies in a folder of this report alone,
      // so it stays out of the recent files.
      owner.SetPathName(*folder_ / "report.rpt", /*addToRecentFiles=*/false);
      return 0;
    });
  }
  HRESULT Save(IStorage* storage, int32_t sameAsLoad) override {
    if (!storage || !owner.GetReportDefinition()) return E_POINTER;
    // An unchanged report is skipped only for the storage that it came from. Another storage does
    // not hold it yet and is written in any case.
    if (sameAsLoad && !owner.IsModified()) return S_OK;
    return hostCall(owner, [&] { return SaveForHost(owner, *storage, sameAsLoad); });
  }
  // COM allows a null storage here, so unlike in Save it is passed on and not refused.
  HRESULT SaveCompleted(IStorage* storage) override {
    return hostCall(owner, [&] { return owner.SaveCompleted(ComPtr<IStorage>(storage)); });
  }
  // After this the host may move or replace the storage. It hands one over again through
  // SaveCompleted.
  HRESULT HandsOffStorage() override {
    return hostCall(owner, [&] { owner.ReleaseStorage(); });
  }

 private:
  // A storage fills a report only once: if there is a definition already, the call is refused and
  // the report stays as it is. The stream part, in contrast, replaces what is there.
  template <class F>
  HRESULT begin(IStorage* storage, F fill) {
    if (!storage) return E_POINTER;
    if (owner.GetReportDefinition()) return CO_E_ALREADYINITIALIZED;
    return hostCall(owner, [&] {
      GiveApplication(owner);
      return fill();
    });
  }
  // Empty until a load has succeeded. It is kept as long as this part, because the report's path
  // leads into it.
  std::optional<PrivateFolder> folder_;
};

// ---- In a host's stream

class StreamPart : public PersistPart<IPersistStreamInit> {
 public:
  using PersistPart::PersistPart;

  // Goes through the same checks as a load, so a new report is refused under a run as well.
  HRESULT InitNew() override {
    return begin([&]() -> Status { return StartNewReport(owner); });
  }
  HRESULT Load(IStream* stream) override {
    if (!stream) return E_POINTER;
    return begin([&]() -> Status {
      // Another load first drops the folder of the one before. The new folder must exist before
      // LoadFromStream, which is given it.
      folder_.emplace();
      return LoadFromStream(owner, *stream, *folder_);
    });
  }
  HRESULT Save(IStream* stream, int32_t clearDirty) override {
    if (!stream || !owner.GetReportDefinition()) return E_POINTER;
    return hostCall(owner, [&] { return SaveToStream(owner, *stream, clearDirty); });
  }
  HRESULT GetSizeMax(uint64_t*) override { return S_OK; }  // Nobody knows it before the save.

 private:
  // What the report held before goes, but not under a run. A subreport stays what its report shows.
  template <class F>
  HRESULT begin(F fill) {
    // All refusals come before GiveApplication and fill, so a refused call changes nothing in the
    // report.
    if (owner.IsSubreport()) return ErrorCodeToHResult(IReport::iid, error::notSupported);
    if (owner.IsPrintFormatting() || ReportUse::RefusesChanges(owner)) return E_ACCESSDENIED;
    return hostCall(owner, [&]() -> HRESULT {
      GiveApplication(owner);
      const Status status = fill();
      // An engine error takes precedence and is translated for IReport; otherwise the platform
      // code is the answer, also on success.
      return status.error ? ErrorCodeToHResult(IReport::iid, status.error) : status.platform;
    });
  }
  std::optional<PrivateFolder> folder_;
};

// ---- The place in a container. Containers only need to give the report one: most members do nothing.

class SitePart : public Part<RDReportDocument, IOleObject> {
 public:
  using Part::Part;
  // Replaces the former site, which is let go. A null site leaves the report without one.
  HRESULT SetClientSite(IOleClientSite* site) override {
    site_ = ComPtr<IOleClientSite>(site);
    return S_OK;
  }
  // The copy brings a reference of its own, which detach leaves to the caller, while site_ keeps
  // the one it has. Without a site the caller gets null and still S_OK.
  HRESULT GetClientSite(IOleClientSite** out) override {
    if (!out) return E_POINTER;
    *out = ComPtr<IOleClientSite>(site_).detach();
    return S_OK;
  }
  HRESULT GetClipboardData(uint32_t, IDataObject** out) override {
    if (out) *out = nullptr;
    return E_NOTIMPL;
  }
  HRESULT GetUserClassID(GUID* id) override { return answer(typeReport.iid, id); }
  HRESULT Update() override { return S_OK; }
  HRESULT IsUpToDate() override { return S_OK; }
  HRESULT SetColorScheme(const void*) override { return S_OK; }

  HRESULT SetHostNames(const char16_t*, const char16_t*) override { return E_NOTIMPL; }
  HRESULT Close(uint32_t) override { return E_NOTIMPL; }
  HRESULT SetMoniker(uint32_t, IMoniker*) override { return E_NOTIMPL; }
  HRESULT GetMoniker(uint32_t, uint32_t, IMoniker**) override { return E_NOTIMPL; }
  HRESULT InitFromData(IDataObject*, int32_t, uint32_t) override { return E_NOTIMPL; }
  HRESULT DoVerb(int32_t, const Msg*, IOleClientSite*, int32_t, HWND, const Rect*) override {
    return E_NOTIMPL;
  }
  HRESULT EnumVerbs(std::vector<OleVerb>&) override { return E_NOTIMPL; }
  HRESULT GetUserType(uint32_t, BSTR*) override { return E_NOTIMPL; }
  HRESULT SetExtent(uint32_t, const Size*) override { return E_NOTIMPL; }
  HRESULT GetExtent(uint32_t, Size*) override { return E_NOTIMPL; }
  HRESULT Advise(IAdviseSink*, uint32_t*) override { return E_NOTIMPL; }
  HRESULT Unadvise(uint32_t) override { return E_NOTIMPL; }
  HRESULT EnumAdvise(IEnumSTATDATA**) override { return E_NOTIMPL; }
  HRESULT GetMiscStatus(uint32_t, uint32_t*) override { return E_NOTIMPL; }

 private:
  ComPtr<IOleClientSite> site_;
};

// Holds its parts by value, so a pointer from find is good only for as long as this object lives.
// The find method adds no reference.
class ReportHostParts final : public HostParts {
 public:
  explicit ReportHostParts(RDReportDocument& report)
      : storage_(report), stream_(report), site_(report), classInfo_(report) {}

  void* find(const GUID& iid) override {
    // Both ways of saving build on IPersist, so one has to stand for it; GetClassID answers the
    // same in either. The casts are needed because a void pointer carries no type: it must already
    // point to the very interface that was asked for.
    if (iid == IPersist::iid || iid == IPersistStorage::iid) return static_cast<IPersistStorage*>(&storage_);
    if (iid == IPersistStreamInit::iid) return static_cast<IPersistStreamInit*>(&stream_);
    if (iid == IOleObject::iid) return static_cast<IOleObject*>(&site_);
    // The dynamic interface extends the plain one, so one pointer serves both requests.
    if (iid == IProvideClassInfo::iid || iid == IProvideDynamicClassInfo::iid)
      return static_cast<IProvideDynamicClassInfo*>(&classInfo_);
    return nullptr;
  }
  void MembersChanged(uint32_t changes) override { classInfo_.MembersChanged(changes); }

 private:
  StoragePart storage_;
  StreamPart stream_;
  SitePart site_;
  ReportClassInfo classInfo_;
};

// The cast is unchecked, so the document must be one whose faces are a ReportBody.
void membersChanged(RDReportDocument& main, uint32_t changes) {
  if (!main.IsClosing()) static_cast<ReportBody&>(main.GetFaces()).host->MembersChanged(changes);
}

}  // namespace

std::unique_ptr<HostParts> createHostParts(RDReportDocument& report) {
  return std::make_unique<ReportHostParts>(report);
}

// The section itself is not looked at: the next description is built from the whole report, and
// only the count has to move.
void addReportMember(RDReportDocument& main, RDSection&) {
  membersChanged(main, 1);
}
void removeReportMember(RDReportDocument& main, RDSection&) {
  membersChanged(main, 1);
}
// From a count of 4, a new name leads to 6 and another change to 5.
void updateReportMembers(RDReportDocument& main, int32_t code, QMChangeData&) {
  membersChanged(main, code == ChangeObjectName ? 2 : 1);  // A new name takes the old member away.
}

}  // namespace vr
