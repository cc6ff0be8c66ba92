/*
 * Loads two outside chart libraries at run time and finds their entries by name. An OutsideLibrary
 * row gives each its file name, its range in the shared table of addresses and its start and stop
 * functions; load() turns that row into a BridgedLibrary and tries the configured folder before
 * the bare name. FoundEntry then serves the forwarded calls: it takes the lock of the entry's
 * library, looks in the table and asks the library only when the slot is still null. A library has
 * to be loaded before its entries are called, since FoundEntry itself loads nothing.
 */
#include <array>
#include <atomic>

#include "charts/chart_library.h"
#include "charts/interface/chart_bridge_api.h"
#include "framework/base/error.h"
#include "framework/base/path.h"
#include "platform/system/registry.h"

namespace vr::chartBridge {
namespace {

constexpr char kChartSettings[] = "SOFTWARE\\Brenlow Software\\Pelmet Settings";

// Built from the same tables in the same order as Entry, so an entry's number is also the index of
// its name here and of its address in foundEntries.
constexpr const char* kEntryNames[] = {
#define VR_CHART_ENTRY_NAME(Answer, name, ...) #name,
    VR_CHART_ENGINE_ENTRIES(VR_CHART_ENTRY_NAME) VR_CHART_UNUSED_ENTRIES(VR_CHART_ENTRY_NAME)
        VR_CHART_DIALOG_ENTRIES(VR_CHART_ENTRY_NAME)
#undef VR_CHART_ENTRY_NAME
};
constexpr size_t kFirstDialogEntry = size_t(Entry::InitPelmetDialog);

// The entries that were found since their library was loaded.
std::array<void*, std::size(kEntryNames)> foundEntries{};

std::string chartSetting(const char* name) {
  const auto value = registryValue(HKEY_LOCAL_MACHINE, kChartSettings, name);
  // A value that is absent or not a string gives an empty string, which load() takes as no folder.
  const auto* text = value ? std::get_if<std::string>(&*value) : nullptr;
  return text ? *text : std::string();
}

bool startEngine() {
  InitTDGLIB();
  return true;
}

bool startDialogs() {
  auto start = [](const std::string& supportPath) {
    return InitPelmetDialog(nullptr, HKEY_LOCAL_MACHINE, kChartSettings, supportPath.c_str(), 0);
  };
  // Dialogs that refuse the folder of the settings are started once more, with the root. These are not told
  // how to redraw.
  if (!start(chartSetting("SupportPath"))) return start("\\");
  SetRedrawMode(1);
  return true;
}

struct OutsideLibrary {
  const char* fileName;
  size_t firstEntry, endOfEntries;
  bool (*start)();
  void (*stop)();
};
constexpr OutsideLibrary kEngine{"qztsdk80.dll", 0, kFirstDialogEntry, startEngine, [] {
                                   FiniTDGLIB();
                                 }};
constexpr OutsideLibrary kDialogs{"qztdlg.dll", kFirstDialogEntry, std::size(kEntryNames), startDialogs, [] {
                                  }};

class BridgedLibrary final : public QMLibrary {
 public:
  BridgedLibrary(const OutsideLibrary& outside, std::string path)
      : QMLibrary(std::move(path)), outside_(outside) {}
  ~BridgedLibrary() override {
    static_cast<void>(Unload());
    forgetEntries();
  }

 private:
  ErrorCode BindEntries() override {
    // Addresses from an earlier load may point to where the library no longer is.
    forgetEntries();
    return outside_.start() ? 0 : QMSetError(error::notSupported);
  }
  ErrorCode UnbindEntries() override {
    outside_.stop();
    forgetEntries();
    return 0;
  }
  void forgetEntries() {
    std::fill(foundEntries.begin() + outside_.firstEntry, foundEntries.begin() + outside_.endOfEntries,
              nullptr);
  }

  const OutsideLibrary& outside_;
};

bool load(const OutsideLibrary& outside, std::unique_ptr<QMLibrary>& library) {
  std::string path = chartSetting("DLLPath");
  if (!path.empty()) {
    QMAppendPathPart(path, outside.fileName);
    // The library is stored before Load(), because the start functions call forwarded entries, and
    // FoundEntry looks for those in the stored library.
    library = std::make_unique<BridgedLibrary>(outside, path);
    if (!library->Load()) return true;
  }
  library = std::make_unique<BridgedLibrary>(outside, outside.fileName);
  return !library->Load();
}

std::unique_ptr<QMLibrary>& engineLibrary() {
  static auto& library = *new std::unique_ptr<QMLibrary>;  // At exit the application has unloaded it.
  return library;
}

std::atomic<int32_t> engineUses = 0;
// Loading asks this first: the lock is held for as long as somebody has a dialog open.
std::atomic<bool> dialogsReady = false;

bool isDialogEntry(Entry entry) {
  return size_t(entry) >= kFirstDialogEntry;
}

}  // namespace

EngineUse::EngineUse() {
  ++engineUses;
}
EngineUse::~EngineUse() {
  --engineUses;
}

// ---- Life

bool LoadChartEngine() {
  const QMConditionalLock lock(chartCallLock());
  if (const auto& library = engineLibrary()) return library->IsLoaded();
  const bool isLoaded = load(kEngine, engineLibrary());
  if (!isLoaded) engineLibrary() = nullptr;  // It may be there for the next report.
  return isLoaded;
}

void UnloadChartEngine() {
  const QMConditionalLock lock(chartCallLock());
  // A call during an EngineUse is dropped, not postponed: the last use to end only counts down, so
  // the engine then stays until somebody asks again.
  if (!engineUses) engineLibrary() = nullptr;
}

bool LoadChartDialogs() {
  if (dialogsReady) return true;
  const QMConditionalLock lock(chartDialogLock());
  // Another thread may have loaded the dialogs while this one waited for the lock.
  if (const auto& library = chartHelperLibrary()) return library->IsLoaded();
  dialogsReady = load(kDialogs, chartHelperLibrary());
  if (!dialogsReady) chartHelperLibrary() = nullptr;
  return dialogsReady;
}

void UnloadChartDialogs() {
  dialogsReady = false;
  QMReleaseChartHelperLibrary();
}

// ---- Entries

FoundEntry::FoundEntry(Entry entry) : lock_(isDialogEntry(entry) ? chartDialogLock() : chartCallLock()) {
  const auto& library = isDialogEntry(entry) ? chartHelperLibrary() : engineLibrary();
  void*& found = foundEntries[size_t(entry)];
  // A missing entry leaves its slot null, so it is looked up again at the next call.
  if (!found && library) found = library->FindEntry(kEntryNames[size_t(entry)]);
  address_ = found;
}

}  // namespace vr::chartBridge
