#include "framework/options/options_store.h"

#include <mutex>
#include <tuple>

#include "framework/base/path.h"
#include "framework/base/thread_data.h"
#include "framework/options/process_options.h"
#include "platform/system/registry_view.h"

namespace vr {
namespace {

template <class G>
struct Slot {
  std::optional<G> group;
  std::optional<G> before;  // the group when it was loaded or copied, or when its changes last went on
};

// Guards the shared store against its copies, and the list of them. Threads may end after everything else.
std::recursive_mutex& sharing() {
  static auto& mutex = *new std::recursive_mutex;
  return mutex;
}

OptionsStore& sharedStore() {
  static auto& store = *new OptionsStore;
  return store;
}

// The client's last choice about messages. Its lowest bit says whether they are shown; the rest numbers the
// choices. 0: there was none.
std::atomic<uint32_t> messageChoice{0};

struct MessageHolds {
  int count = 0;  // of the reports whose wish is in force instead
};

struct ThreadStore : OptionsStore {
  ThreadStore() : OptionsStore(sharedStore()) {}
};

}  // namespace

struct OptionsStore::Groups {
  std::tuple<Slot<NewReportOptions>, Slot<NewObjectOptions>, Slot<FormulaEditorOptions>,
             Slot<SQLEditorOptions>, Slot<InsertFieldsSheetOptions>, Slot<SavedDataOptions>,
             Slot<ExportOptionsGroup>, Slot<DatabaseOptionsGroup>>
      slots;
  std::optional<RecentStringList> recentStrings;
  QMPtrArray<OptionsStore> copies;
  uint32_t knownMessageChoice = 0;

  void forEachSlot(auto visit) {
    std::apply([&](auto&... slot) { (visit(slot), ...); }, slots);
  }
};

OptionsStore& OptionsStore::GetInstance() {
  static std::once_flag loaded;
  std::call_once(loaded, [] { sharedStore().LoadAll(); });
  return engineThreadSafe ? engineLocal<ThreadStore>() : sharedStore();
}

OptionsStore::OptionsStore() : groups_(std::make_unique<Groups>()) {}

OptionsStore::OptionsStore(OptionsStore& shared) : shared_(&shared), groups_(std::make_unique<Groups>()) {
  std::lock_guard lock(sharing());
  LoadAll();
  dataDirectory = shared.dataDirectory;
  reportDirectory = shared.reportDirectory;
  exportDirectory = shared.exportDirectory;
  shared.groups_->copies.Add(this);
}

OptionsStore::~OptionsStore() {
  if (!shared_) return;
  std::lock_guard lock(sharing());
  shared_->groups_->copies.Remove(this);
  try {
    returnChanges();
  } catch (const std::bad_alloc&) {  // they are lost, like those that cannot be written
  }
}

template <class G>
G& OptionsStore::group() {
  Slot<G>& slot = std::get<Slot<G>>(groups_->slots);
  if (slot.group) return *slot.group;
  std::lock_guard lock(sharing());
  if (shared_) return slot.group.emplace(slot.before.emplace(shared_->group<G>()));
  G loaded;
  loaded.Load();
  slot.before = loaded;
  return slot.group.emplace(std::move(loaded));
}

NewReportOptions& OptionsStore::GetNewReportGroup() {
  return group<NewReportOptions>();
}
NewObjectOptions& OptionsStore::GetNewObjectGroup() {
  return group<NewObjectOptions>();
}
FormulaEditorOptions& OptionsStore::GetFormulaEditorGroup() {
  return group<FormulaEditorOptions>();
}
SQLEditorOptions& OptionsStore::GetSQLEditorGroup() {
  return group<SQLEditorOptions>();
}
InsertFieldsSheetOptions& OptionsStore::GetInsertFieldsGroup() {
  return group<InsertFieldsSheetOptions>();
}
SavedDataOptions& OptionsStore::GetSavedDataGroup() {
  return group<SavedDataOptions>();
}
ExportOptionsGroup& OptionsStore::GetExportGroup() {
  return group<ExportOptionsGroup>();
}
DatabaseOptionsGroup& OptionsStore::GetDatabaseGroup() {
  DatabaseOptionsGroup& options = group<DatabaseOptionsGroup>();
  const uint32_t choice = messageChoice;
  if (groups_->knownMessageChoice != choice && !engineLocal<MessageHolds>().count) {
    groups_->knownMessageChoice = choice;
    options.morePrintEngineErrorMessages = choice & 1;
  }
  return options;
}
RecentStringList& OptionsStore::GetRecentStringList() {
  auto& list = groups_->recentStrings;
  return list ? *list : list.emplace();
}

void OptionsStore::LoadAll() {
  const RegistryView view;
  groups_->forEachSlot([&]<class G>(Slot<G>&) {
    if constexpr (!std::is_same_v<G, SQLEditorOptions>) group<G>();
  });
}

void OptionsStore::returnChanges() {
  groups_->forEachSlot([&]<class G>(Slot<G>& slot) {
    if (!slot.group || *slot.group == *slot.before) return;
    shared_->group<G>().Merge(*slot.group, *slot.before);
    slot.before = slot.group;
  });
}

void OptionsStore::SaveAll() {
  std::lock_guard lock(sharing());
  Groups& shared = shared_ ? *shared_->groups_ : *groups_;
  for (OptionsStore* copy : shared.copies)
    if (copy != this) copy->returnChanges();
  if (shared_) returnChanges();  // who saves has the last word
  saveTogether([&] {
    shared.forEachSlot([]<class G>(Slot<G>& slot) {
      if (!slot.group) return;
      G stored;  // Other programs may have saved values since.
      stored.Load();
      stored.Merge(*slot.group, *slot.before);
      stored.Save();
      slot.before = slot.group;
    });
  });
}

void OptionsStore::Clear() {
  std::lock_guard lock(sharing());
  groups_->forEachSlot([](auto& slot) { slot = {}; });
  groups_->recentStrings.reset();
}

void SaveOptions() {
  OptionsStore::GetInstance().SaveAll();
}

void FreeOptions() {
  OptionsStore::GetInstance().Clear();
  sharedStore().Clear();
  // What a client has chosen stands outside the stores, and ends too.
  ShowDatabaseErrors(DatabaseOptionsGroup().morePrintEngineErrorMessages);
}

// The next even number follows every choice, and its lowest bit becomes the new one.
void ShowDatabaseErrors(bool on) {
  uint32_t last = messageChoice;
  while (!messageChoice.compare_exchange_weak(last, (last | 1) + 1 + on)) {
  }
}

DatabaseErrorsHold::DatabaseErrorsHold() {
  ++engineLocal<MessageHolds>().count;
}

DatabaseErrorsHold::~DatabaseErrorsHold() {
  int& count = engineLocal<MessageHolds>().count;
  if (count) --count;  // The thread's data can have been renewed meanwhile.
}

// ---- Remembered folders

static std::string remembered(std::string& folder, const std::string& usual) {
  if (folder.empty()) folder = usual;
  return folder;
}

std::string GetDataDirectory() {
  return remembered(OptionsStore::GetInstance().dataDirectory, GetDatabaseOptions().DataDirectory);
}
std::string GetReportDirectory() {
  return remembered(OptionsStore::GetInstance().reportDirectory, GetNewReportOptions().ReportDirectory);
}
std::string GetExportDirectory() {
  return remembered(OptionsStore::GetInstance().exportDirectory, GetNewReportOptions().ReportDirectory);
}

void SetDataDirectory(std::string_view path) {
  OptionsStore::GetInstance().dataDirectory = folderOf(path);
}
void SetReportDirectory(std::string_view path) {
  OptionsStore::GetInstance().reportDirectory = folderOf(path);
}
void SetExportDirectory(std::string_view path) {
  OptionsStore::GetInstance().exportDirectory = folderOf(path);
}

}  // namespace vr
