// Hosts keep reports in documents of their own.
#include "support/hosted_report.h"

#include "automation/application/class_info.h"
#include "platform/base/text.h"
#include "platform/com/class_factory.h"
#include "platform/ole/server.h"
#include "report/commands/objects/clear_objects.h"
#include "report/definition/report_definition.h"
#include "support/damaged_report.h"
#include "support/kept_report.h"

using namespace vr;

namespace {

// Takes and gives at most 1000 bytes at a time, as a connection does.
class Trickle : public Parts<CCmdTarget, IStream> {
 public:
  // Write lowers this by what it accepts. The default is so large that it sets no limit in
  // practice.
  uint32_t room = UINT32_MAX;  // Then it is full.

  // The caller learns from the count how much it got and has to ask again for the rest: 2500 bytes
  // come as 1000, 1000 and 500.
  HRESULT Read(void* bytes, uint32_t size, uint32_t* got) override {
    return bytes_->Read(bytes, std::min(size, kMost), got);
  }
  // With room for 5000 bytes, five writes of 1000 succeed and a sixth gets STG_E_MEDIUMFULL. A
  // short write still returns success, so a caller that looks at the result alone loses bytes.
  HRESULT Write(const void* bytes, uint32_t size, uint32_t* done) override {
    if (!room) return STG_E_MEDIUMFULL;
    const uint32_t taken = std::min({size, kMost, room});
    room -= taken;
    return bytes_->Write(bytes, taken, done);
  }
  HRESULT Seek(int64_t move, int origin, uint64_t* position) override {
    return bytes_->Seek(move, origin, position);
  }
  // The methods that return E_NOTIMPL mark what saving and loading may not rely on: Read, Write,
  // Seek and Commit have to be enough.
  HRESULT SetSize(uint64_t) override { return E_NOTIMPL; }
  HRESULT CopyTo(IStream&, uint64_t, uint64_t*, uint64_t*) override { return E_NOTIMPL; }
  HRESULT Commit(uint32_t) override { return S_OK; }
  HRESULT Revert() override { return E_NOTIMPL; }
  HRESULT Stat(StorageStat&) override { return E_NOTIMPL; }
  HRESULT Clone(ComPtr<IStream>&) override { return E_NOTIMPL; }

 private:
  static constexpr uint32_t kMost = 1000;
  ComPtr<IStream> bytes_ = CreateStreamInMemory();
};

}  // namespace

// The same pages are compared after each step: from storage to a report, from there through a
// stream to a second report, and after that one has moved to another storage.
TEST_CASE("a report goes through a host's storage and stream, and prints the same") {
  KeptReport designed;
  const std::string pages = designed.pages();
  const ComPtr<IStorage> kept = designed.saveForHost();

  HostedReport stored;
  CHECK(stored.storage->Save(kept.get(), false) == E_POINTER);  // It holds nothing yet.
  REQUIRE(stored.storage->Load(kept.get()) == S_OK);
  CHECK(stored.pages() == pages);
  // A report that has its content refuses a second Load, and does not become dirty by it.
  CHECK(stored.storage->Load(kept.get()) == hresult(0x800401F1));
  CHECK(stored.storage->IsDirty() == S_FALSE);

  const ComPtr<Trickle> bytes(new Trickle);
  REQUIRE(stored.stream->Save(bytes.get(), true) == S_OK);
  // Saving leaves the position behind the last byte, and Load reads from the current position, so
  // the stream is rewound first.
  REQUIRE(bytes->Seek(0, STREAM_SEEK_SET, nullptr) == S_OK);
  HostedReport streamed;
  REQUIRE(streamed.stream->Load(bytes.get()) == S_OK);
  CHECK(streamed.pages() == pages);

  const ComPtr<IStorage> another = newStorage();
  // The order is that of IPersistStorage: save into the other storage, let go of the present one,
  // then take the other as its own. The report has to print the same after the change.
  REQUIRE(streamed.storage->Save(another.get(), false) == S_OK);
  REQUIRE(streamed.storage->HandsOffStorage() == S_OK);
  REQUIRE(streamed.storage->SaveCompleted(another.get()) == S_OK);
  CHECK(streamed.pages() == pages);
}

TEST_CASE("a stream that takes or gives only a part is a failure") {
  HostedReport report;
  REQUIRE(report.stream->InitNew() == S_OK);
  // Marked as modified by hand, so that the check after the failed Save proves that the flag was
  // not cleared, although Save was asked to clear it.
  report.document().SetModified(true);
  const ComPtr<Trickle> full(new Trickle);
  // Room for 5000 bytes runs out before the report is written, so the stream ends in the middle of
  // it.
  full->room = 5000;
  CHECK(report.stream->Save(full.get(), true) == E_FAIL);
  CHECK(report.stream->IsDirty() == S_OK);  // nothing counts as saved

  // The part that did fit is offered for loading, which has to fail and not give half a report.
  REQUIRE(full->Seek(0, STREAM_SEEK_SET, nullptr) == S_OK);
  CHECK(failed(HostedReport().stream->Load(full.get())));
}

TEST_CASE("a new report in a host's storage comes back empty") {
  const ComPtr<IStorage> storage = newStorage();
  {
    // The first report is gone before the second one loads, so what comes back can come from the
    // storage alone.
    HostedReport report;
    REQUIRE(report.storage->InitNew(storage.get()) == S_OK);
    CHECK(report.storage->IsDirty() == S_OK);
    REQUIRE(report.storage->Save(storage.get(), true) == S_OK);
    // Null means that the report goes on with the storage it already has, which fits the Save with
    // true before it.
    REQUIRE(report.storage->SaveCompleted(nullptr) == S_OK);
  }
  HostedReport again;
  REQUIRE(again.storage->Load(storage.get()) == S_OK);
  // Five is the number of sections an empty report has. The same count is expected after InitNew
  // in the next test.
  CHECK(again.document().GetReportDefinition()->GetSections().size() == 5);
}

TEST_CASE("a report that begins anew has nothing of the one before") {
  const ComPtr<IStorage> kept = KeptReport().saveForHost();
  HostedReport hosted;
  REQUIRE(hosted.storage->Load(kept.get()) == S_OK);
  RDReportDocument& report = hosted.document();
  RDReportDocument& subreport = *addSubreport(report).GetDocument();
  const size_t sections = subreport.GetReportDefinition()->GetSections().size();
  ComPtr<IPersistStreamInit> ofSubreport;
  // The subreport offers the interface, but InitNew through it has to fail and leave its sections
  // in place.
  REQUIRE(subreport.ExternalQueryInterface(IPersistStreamInit::iid, ofSubreport.outVoid()) == S_OK);
  CHECK(failed(ofSubreport->InitNew()));  // only together with the report around it
  CHECK(subreport.GetReportDefinition()->GetSections().size() == sections);
  // Let go of before the outer report begins anew, because that removes the subreport this
  // interface belongs to.
  ofSubreport = nullptr;
  // Clearing an object by a command gives the report something to undo, so that the check for an
  // empty undo after InitNew means something.
  RDReportObject* const shown = report.GetReportDefinition()->GetSection(AreaKind::Detail)->GetObjects()[0];
  must(report.SubmitCommand(std::make_unique<ClearObjectsCommand>(report, std::span(&shown, 1))));

  REQUIRE(hosted.stream->InitNew() == S_OK);
  std::string undone;
  CHECK(!report.GetUndoName(undone));
  CHECK(report.GetSubreportCount() == 0);
  CHECK(report.GetReportDefinition()->GetSections().size() == 5);
}

TEST_CASE("a container gives a report a place, and can ask for no more") {
  HostedReport report;
  const ComPtr<IOleObject> object = report.storage.as<IOleObject>();
  REQUIRE(object);
  IOleClientSite* site = nullptr;
  // Having no site yet is a success with a null site, while a null place for the answer is an
  // error.
  CHECK(object->GetClientSite(&site) == S_OK);
  CHECK(site == nullptr);
  CHECK(object->GetClientSite(nullptr) == E_POINTER);
  CHECK(object->Update() == S_OK);
  CHECK(object->DoVerb(0, nullptr, nullptr, 0, {}, nullptr) == E_NOTIMPL);
}

TEST_CASE("a host sees a report's sections as members of its type") {
  HostedReport report;
  REQUIRE(report.stream->InitNew() == S_OK);
  RDReportDefinition& design = *report.document().GetReportDefinition();
  const auto info = report.storage.as<IProvideDynamicClassInfo>();
  REQUIRE(info);
  // Looks a section up the way a host does: from the dynamic type to its first implemented
  // interface, and there by name to the member's id. The cookie that came with the type goes back
  // to the caller.
  const auto idOf = [&](RDSection& section, uint32_t& cookie) {
    ComPtr<ITypeInfo> type, members;
    REQUIRE(info->GetDynamicClassInfo(type.out(), &cookie) == S_OK);
    REQUIRE(type->GetRefTypeOfImplType(0, members) == S_OK);
    const std::u16string name = toUtf16(section.GetName());
    const char16_t* names[] = {name.c_str()};
    // Starts as -1, so a lookup that writes nothing does not pass for a found id.
    int32_t id = -1;
    CHECK(members->GetIDsOfNames(names, 1, &id) == S_OK);
    return id;
  };
  RDSection& details = *design.GetSection(AreaKind::Detail);
  uint32_t before = 0, after = 0;
  CHECK(idOf(details, before) == details.dispatchId);
  RDSection& more = design.InsertSection(details.CreateSection(1));
  CHECK(idOf(more, after) == more.dispatchId);
  // Inserting one section raises the cookie by exactly one, which tells a host that the type it
  // holds is out of date.
  CHECK(after == before + 1);
}
