#include "formula/ufl/libraries.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "formula/ufl/library.h"
#include "formula/variables/user_function_state.h"
#include "framework/app/lock.h"
#include "framework/base/error.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "platform/system/file.h"
#include "platform/system/locale.h"
#include "platform/system/names.h"

namespace vr {
namespace {

constexpr std::pair<std::string_view, int32_t> kPatterns[] = {{"k7n*.dll", UFVersionOld},
                                                              {"k7w*.dll", UFVersion5}};
constexpr char kSecondCharacter = kPatterns[0].first[1];  // All have it, but stored names may have another.
constexpr size_t kMostFunctions = UINT16_MAX;             // formulas name them by 16-bit indexes

struct Table {
  std::vector<std::shared_ptr<FLUserFunctionLibrary>> libraries;  // in the order of loading
  std::vector<FLUserFunctionDef> functions;
  std::unordered_map<std::string, uint16_t> indexes;  // by the name in lower case
};

// Folders with libraries, each with the time of its last change.
using Folders = std::vector<std::pair<std::string, FILETIME>>;

struct Process {
  QMReadWriteLock lock;
  Table table;
  std::atomic<uint32_t> functionCount = 0;  // 0: nothing is loaded
  std::optional<Folders> searchedInVain;    // Until these folders change, no search is made again.
};

Process& process() {
  static Process& one = *new Process;  // libraries end with the engine, never among the static objects
  return one;
}

// ---- Loading

// The folders as they are; nothing while one of them is so new that a further change might get the same time.
std::optional<Folders> settledFolders() {
  constexpr FILETIME kCoarsestTick = 200'000;  // 20 ms
  Folders folders;
  for (std::string& folder : libraryFolders()) {
    const auto status = fileStatus(folder);
    const FILETIME changed = status ? status->modified : 0;
    if (now() - changed < kCoarsestTick) return {};
    folders.emplace_back(std::move(folder), changed);
  }
  return folders;
}

// The records of `chain`, with `below` as the cause of the last.
QMErrorInfoPtr onTopOf(const QMErrorInfoPtr& chain, QMErrorInfoPtr below) {
  if (!chain) return below;
  return QMErrorInfo::Create(chain->code(), onTopOf(chain->cause(), std::move(below)), chain->text());
}

// Among files with one title the first counts. What is no library at all is passed over in silence.
void loadLibraries(std::string_view pattern, int32_t version, Table& table, QMErrorInfoPtr& failures) {
  std::set<std::string> titles;
  for (const std::string& path : findLibraries(pattern)) {
    if (!titles.insert(libraryTitle(path)).second) continue;
    auto library = std::make_shared<FLUserFunctionLibrary>(path, version);
    const ErrorCode e = library->Load();
    if (!e)
      table.libraries.push_back(std::move(library));
    else if (e != error::libraryLoadFailed && e != error::libraryUnusable)
      failures = onTopOf(QMMakeCurrentError(e), std::move(failures));
  }
}

// Without any function, and when a library lacks its lists, nothing stays loaded.
Table loadTable(QMErrorInfoPtr& failures) {
  Table table;
  for (auto [pattern, version] : kPatterns) loadLibraries(pattern, version, table, failures);
  for (auto& library : table.libraries)
    if (!library->ReadFunctions(table.functions)) return {};
  if (table.functions.empty()) return {};
  table.functions.resize(std::min(table.functions.size(), kMostFunctions));
  for (size_t index = 0; index < table.functions.size(); ++index)
    table.indexes.emplace(lowerText(table.functions[index].name), uint16_t(index));
  return table;
}

QMErrorInfoPtr searchChangedFolders() {
  Process& all = process();
  DBReadWriteLockGuard guard(all.lock);
  if (!guard.LockExclusive() || all.functionCount) return {};
  std::optional<Folders> folders = settledFolders();
  if (folders && folders == all.searchedInVain) return {};
  // Our own folder always has libraries. If it shows none, the process can open no more files just now.
  if (librariesIn(moduleFolder(), "*").empty()) folders.reset();
  all.searchedInVain = std::move(folders);
  QMErrorInfoPtr failures;
  all.table = loadTable(failures);
  all.functionCount = uint32_t(all.table.functions.size());
  return failures;
}

// Failures are shown once the lock is free. They are not the caller's, who keeps the current error.
void LoadAll() {
  if (process().functionCount) return;
  const QMErrorInfoPtr before = QMGetCurrentError();
  searchChangedFolders().Show();
  static_cast<void>(QMSetCurrentError(before));
}

// The table as it is, which nobody unloads meanwhile.
class HeldTable {
 public:
  HeldTable() { guard_.LockShared(); }
  const Table* operator->() const { return &process().table; }

 private:
  DBReadWriteLockGuard guard_{process().lock};
};

FLUserFunctionLibrary* libraryNamed(std::string_view name) {
  std::string title(name);
  if (title.size() > 1) title[1] = kSecondCharacter;
  LoadAll();
  const HeldTable table;
  for (auto& library : table->libraries)
    if (equalNames(library->GetBaseName(), title)) return library.get();
  return nullptr;
}

}  // namespace

// ---- The table

bool FLUserFunctionLibraries::AreLoaded() {
  return process().functionCount > 0;
}

uint32_t FLUserFunctionLibraries::IsAvailable() {
  LoadAll();
  return process().functionCount;
}

std::optional<uint16_t> FLUserFunctionLibraries::FindFunction(std::string_view name) {
  if (!IsAvailable()) return {};
  const HeldTable table;
  const auto found = table->indexes.find(lowerText(name));
  if (found == table->indexes.end()) return {};
  return found->second;
}

const FLUserFunctionDef* FLUserFunctionLibraries::GetFunction(uint16_t index) {
  LoadAll();
  const HeldTable table;
  return index < table->functions.size() ? &table->functions[index] : nullptr;
}

std::string FLUserFunctionLibraries::GetFunctionTemplate(uint16_t index) {
  const HeldTable table;
  return index < table->functions.size() ? table->functions[index].templateText : "";
}

std::string FLUserFunctionLibraries::GetFunctionExample(uint16_t index) {
  const HeldTable table;
  if (index >= table->functions.size()) return {};
  const std::string& example = table->functions[index].example;
  size_t start = 0;
  for (size_t next = 0; next < example.size() && !IsCharAlpha(nextCharacter(example, next));) start = next;
  return "    " + example.substr(start);
}

void FLUserFunctionLibraries::UnloadAll() {
  Process& all = process();
  DBReadWriteLockGuard guard(all.lock);
  if (!guard.LockExclusive()) return;
  all.functionCount = 0;
  all.searchedInVain.reset();
  const Table unloaded = std::exchange(all.table, {});  // empty before the libraries end their work
}

ErrorCode FLUserFunctionLibraries::MapLibraryCode(int32_t code) {
  constexpr std::pair<int32_t, ErrorCode> kErrors[] = {
      {UFUserError, error::userFunctionMessage},
      {UFOutOfMemory, error::memoryFull},
      {UFStringTooLong, error::stringResultTooLong},
      {UFDivisionByZero, error::divisionByZero},
      {UFBadArraySubscript, error::arraySubscriptOutOfRange},
      {UFBadStringSubscript, error::stringSubscriptOutOfRange},
  };
  if (code == UFOk) return 0;
  for (auto [answer, failure] : kErrors)
    if (answer == code) return QMSetError(failure);
  return QMSetError(error::badFormulaInstruction);
}

// ---- Uses

FLUserFunctionLibraries::FLUserFunctionLibraries() = default;

FLUserFunctionLibraries::~FLUserFunctionLibraries() {
  for (auto& [function, use] : uses_)
    if (auto library = use.library.lock()) library->uses -= use.count;
}

void FLUserFunctionLibraries::AddFunctionUser(uint16_t index) {
  const HeldTable table;
  if (index >= table->functions.size()) return;
  Use& use = uses_[index];
  if (use.library.expired()) use = {0, table->functions[index].library->weak_from_this()};
  ++use.count;
  ++table->functions[index].library->uses;
}

void FLUserFunctionLibraries::RemoveFunctionUser(uint16_t index) {
  const auto use = uses_.find(index);
  if (use == uses_.end()) return;
  if (auto library = use->second.library.lock()) --library->uses;
  if (!--use->second.count) uses_.erase(use);
}

void FLUserFunctionLibraries::AddUser() {
  ++users_;
}

void FLUserFunctionLibraries::RemoveUser() {
  if (users_) --users_;
}

ErrorCode FLUserFunctionLibraries::ListLibrariesInUse(FLLibrariesInUse& list) {
  for (auto& [function, use] : uses_)
    if (const auto library = use.library.lock();
        library && !std::ranges::count(list.names, library->GetBaseName()))
      list.names.push_back(library->GetBaseName());
  list.usesToWords |= users_ > 0;
  return 0;
}

// ---- Jobs and states. Outside libraries know it so: all of them hear that a job starts, but that it ends
// only while formulas use a function of any.

ErrorCode FLUserFunctionLibraries::StartJob(void* job) {
  const HeldTable table;
  for (auto& library : table->libraries) library->StartJob(job);
  return 0;
}

void FLUserFunctionLibraries::EndJob(void* job) {
  const HeldTable table;
  if (std::ranges::none_of(table->libraries, [](auto& library) { return library->uses > 0; })) return;
  for (auto& library : table->libraries) library->EndJob(job);
}

std::vector<std::string> FLUserFunctionLibraries::librariesWithState() const {
  std::vector<std::string> names;
  if (uses_.empty()) return names;
  const HeldTable table;
  for (auto& [index, use] : uses_) {
    if (use.library.expired() || !table->functions[index].keepsState) continue;
    std::string name = table->functions[index].library->GetBaseName();
    if (!std::ranges::count(names, name)) names.push_back(std::move(name));
  }
  return names;
}

ErrorCode FLUserFunctionLibraries::CaptureStates(void* job, FLUserFunctionStates& states) const {
  states.clear();
  FLUserFunctionStates captured;
  for (const std::string& name : librariesWithState())
    if (auto e = captured.emplace_back(makeRef<FLUserFunctionState>(name))->Capture(job)) return e;
  states = std::move(captured);
  return 0;
}

ErrorCode FLUserFunctionLibraries::RestoreStates(void* job, const FLUserFunctionStates& states) {
  for (auto& state : states)
    if (auto e = state->Restore(job)) return e;
  return 0;
}

std::optional<std::string> FLUserFunctionLibraries::FindLibraryByName(std::string_view stored) {
  const FLUserFunctionLibrary* library = libraryNamed(stored);
  return library ? std::optional(library->GetBaseName()) : std::nullopt;
}

ErrorCode FLUserFunctionLibraries::SaveState(std::string_view name, void* job, std::string& bytes) {
  FLUserFunctionLibrary* library = libraryNamed(name);
  if (!library) return QMSetError(error::userFunctionLibraryNotFound, 0, std::string(name));
  return MapLibraryCode(library->SaveState(job, bytes));
}

ErrorCode FLUserFunctionLibraries::RestoreState(std::string_view name, void* job, std::string_view bytes) {
  FLUserFunctionLibrary* library = libraryNamed(name);
  if (!library) return QMSetError(error::userFunctionLibraryNotFound, 0, std::string(name));
  return MapLibraryCode(library->RestoreState(job, bytes));
}

}  // namespace vr
