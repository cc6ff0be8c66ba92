// The program of an embedded object, which lives in this process.
#pragma once
#include "platform/draw/dc.h"
#include "platform/ole/client_item.h"
#include "platform/ole/status.h"

namespace vr {

// GetClassID reports this id, and GetUserClassID passes the question on to it.
inline constexpr GUID kCounter{"ABABABAB-0000-0000-0000-000000000001"};

// Counts how often it was opened; shows a colour for it.
struct Counter : Parts<CCmdTarget, IOleObject, IPersistStorage, IViewObject> {
  // Saved as the length of the stream "Count", not as a number: Save writes "xxx" for 3 and Load
  // takes the size back.
  uint32_t opened = 0;
  // Set by the primary verb and cleared in SaveCompleted, not in Save, so the object still counts
  // as changed between the two.
  bool dirty = false;
  bool isDiskFull = false;
  uint32_t miscStatus = 0;
  std::vector<int32_t> verbs;  // all that it was asked to do
  ComPtr<IOleClientSite> site;
  ComPtr<IAdviseSink> sink;

  HRESULT GetClassID(GUID* id) override {
    *id = kCounter;
    return S_OK;
  }
  // S_FALSE is a success code too, so a caller has to compare with S_OK; a test for failure cannot
  // tell the two answers apart.
  HRESULT IsDirty() override { return dirty ? S_OK : S_FALSE; }
  HRESULT InitNew(IStorage*) override { return S_OK; }
  HRESULT Load(IStorage* from) override {
    // A storage without the stream loads as 0.
    opened = uint32_t(readStream(*from, "Count").value_or("").size());
    return S_OK;
  }
  HRESULT Save(IStorage* to, int32_t) override {
    // With isDiskFull set, it fails before anything is written to the storage.
    return isDiskFull ? STG_E_MEDIUMFULL : writeStream(*to, "Count", std::string(opened, 'x'));
  }
  HRESULT SaveCompleted(IStorage*) override {
    dirty = false;
    return S_OK;
  }
  HRESULT HandsOffStorage() override { return S_OK; }

  HRESULT SetClientSite(IOleClientSite* s) override {
    site = ComPtr<IOleClientSite>(s);
    return S_OK;
  }
  // The copy holds a reference of its own, which detach() hands to the caller; site keeps the
  // object's.
  HRESULT GetClientSite(IOleClientSite** s) override {
    *s = ComPtr(site).detach();
    return S_OK;
  }
  HRESULT SetHostNames(const char16_t*, const char16_t*) override { return S_OK; }
  HRESULT Close(uint32_t) override {
    // The local copy keeps the sink alive if OnClose leads back into Unadvise, which clears the
    // member.
    if (ComPtr<IAdviseSink> s = sink) s->OnClose();
    return S_OK;
  }
  HRESULT SetMoniker(uint32_t, IMoniker*) override { return E_NOTIMPL; }
  HRESULT GetMoniker(uint32_t, uint32_t, IMoniker**) override { return E_NOTIMPL; }
  HRESULT InitFromData(IDataObject*, int32_t, uint32_t) override { return E_NOTIMPL; }
  HRESULT GetClipboardData(uint32_t, IDataObject**) override { return E_NOTIMPL; }
  HRESULT DoVerb(int32_t verb, const Msg*, IOleClientSite*, int32_t, HWND, const Rect*) override {
    // Recorded before the check, so refused verbs are in the list as well.
    verbs.push_back(verb);
    if (verb != OLEIVERB_PRIMARY) return OLEOBJ_E_INVALIDVERB;
    ++opened;
    dirty = true;
    // Sent after the count is raised, so a sink that draws at once gets the new colour.
    if (sink) sink->OnViewChange(DVASPECT_CONTENT, -1);
    return S_OK;
  }
  HRESULT EnumVerbs(std::vector<OleVerb>& out) override {
    out = {{OLEIVERB_PRIMARY, "&Count"}};
    return S_OK;
  }
  HRESULT Update() override { return S_OK; }
  HRESULT IsUpToDate() override { return S_OK; }
  HRESULT GetUserClassID(GUID* id) override { return GetClassID(id); }
  HRESULT GetUserType(uint32_t, BSTR*) override { return E_NOTIMPL; }
  HRESULT SetExtent(uint32_t, const Size*) override { return E_NOTIMPL; }
  HRESULT GetExtent(uint32_t, Size* size) override {
    *size = {1000, 1000};
    return S_OK;
  }
  HRESULT Advise(IAdviseSink* s, uint32_t* connection) override {
    // There is room for one sink: a second Advise replaces the first, and the connection is 1
    // every time, so Unadvise need not look at its argument.
    sink = ComPtr<IAdviseSink>(s);
    *connection = 1;
    return S_OK;
  }
  HRESULT Unadvise(uint32_t) override {
    sink = nullptr;
    return S_OK;
  }
  HRESULT EnumAdvise(IEnumSTATDATA**) override { return E_NOTIMPL; }
  HRESULT GetMiscStatus(uint32_t, uint32_t* status) override {
    *status = miscStatus;
    return S_OK;
  }
  HRESULT SetColorScheme(const void*) override { return S_OK; }

  HRESULT Draw(uint32_t, CDC& dc, Rect box) override {
    // Red stands for exactly two openings; 0, 1 and 3 are drawn blue.
    dc.FillSolidRect(box, opened == 2 ? rgb(255, 0, 0) : rgb(0, 0, 255));
    return S_OK;
  }
};

}  // namespace vr
