/*
 * Keeps settings in two text files, each parsed into a tree that readers share as a snapshot. A
 * read gets its snapshot through contentOf, which loads the file again when its status has
 * changed; forEachKey adds the second place for HKEY_CLASSES_ROOT. A change takes a lock among
 * threads, then one among processes, works on a copy of the tree and replaces the file in
 * commit(). Changes nested in one thread meet through RegistryFile::pending and pass their tree
 * outward, so the outermost one writes. Reads outside a change do not see what it has gathered so
 * far.
 */
#include "platform/system/registry.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <mutex>
#include <thread>

#include "platform/base/enum_size.h"
#include "platform/system/file.h"
#include "platform/system/names.h"
#include "platform/system/program.h"
#include "platform/system/registry_file.h"
#include "platform/system/registry_view.h"
#include "platform/system/share_lock.h"
#include "platform/system/time.h"

namespace vr {
namespace {

constexpr auto kPatience = std::chrono::seconds(10);  // with others who change a file
constexpr char kUserFile[] = "/vantrel-reports/registry.txt";
constexpr char kMachineFile[] = "/etc/xdg/vantrel-reports/registry.txt";
// Indexed by RegistryRoot in pathIn, so the order must follow the enum; the assertion below checks
// just the number.
constexpr const char* kRoots[] = {"HKEY_CLASSES_ROOT", "HKEY_CURRENT_USER", "HKEY_LOCAL_MACHINE"};
static_assert(std::size(kRoots) == enumSize<RegistryRoot>());
constexpr char kMachineClasses[] = "SOFTWARE\\Classes\\";

struct Content {
  RegistryTree tree;
  std::vector<std::string> faults;
  struct stat status = {};  // The status of the file that was read; all 0 if there was none.
  FILETIME readAt = 0;
  int error = 0;  // it is there, but could not be read

  // Whether the file is still the one that was read. A file that is replaced twice within a tick of the file
  // system's clock can look the same, so one that had just been written is read again.
  bool isCurrent(const struct stat& now) const {
    if (error) return false;  // It may be readable again, as when the process could open no more files.
    constexpr FILETIME kCoarsestTick = 200'000;  // 20 ms
    // A missing file has a status of zeros on both sides and so stays current. For one changed at
    // 5.000 s and read at 5.010 s, 5.020 is not below 5.010, and the next look reads it again;
    // read at 5.030 s, it is kept.
    return now.st_ino == status.st_ino && now.st_dev == status.st_dev && now.st_size == status.st_size &&
           now.st_ctim.tv_sec == status.st_ctim.tv_sec && now.st_ctim.tv_nsec == status.st_ctim.tv_nsec &&
           fileTime(status.st_ctim) + kCoarsestTick < readAt;
  }
};

// What an open change has made. Most changes set what is there already, so the tree is only copied for
// others.
struct Pending {
  std::shared_ptr<const RegistryTree> tree;
  std::shared_ptr<RegistryTree> changed;  // the same, once it differs from how it was found

  // After the first call tree and changed are the same object, so lookups through tree see the
  // edits. Pointers taken from the earlier tree must not be used afterwards: it may be gone.
  RegistryTree& change() {
    if (!changed) tree = changed = std::make_shared<RegistryTree>(*tree);
    return *changed;
  }
};

// A file, as it was when somebody last looked. Readers share what was read and never wait for a change to be
// written.
class RegistryFile {
 public:
  explicit RegistryFile(bool machine) : machine_(machine) {}

  std::string path() {
    std::lock_guard lock(mutex_);
    if (path_.empty()) path_ = machine_ ? kMachineFile : userPath();
    return path_;
  }
  // The content has to go too, because isCurrent compares the status and knows nothing of the
  // path.
  void setPath(const std::string& path) {
    std::lock_guard lock(mutex_);
    path_ = path;
    content_ = nullptr;
  }
  std::shared_ptr<const Content> content() {
    // Before the lock, since path() takes the same mutex, which is not recursive.
    std::string from = path();
    std::lock_guard lock(mutex_);
    struct stat status = {};
    if (stat(from.c_str(), &status)) status = {};
    if (!content_ || !content_->isCurrent(status)) content_ = load(from);
    return content_;
  }
  uint32_t rights() const { return machine_ ? 0644 : 0600; }
  uint32_t folderRights() const { return machine_ ? 0755 : 0700; }

  // Recursive, so that a thread can open a change within its own. It also guards pending, which
  // may be touched only while this is held.
  std::recursive_timed_mutex changing;
  Pending* pending = nullptr;  // What the innermost open change has gathered.

 private:
  static std::string userPath() { return settingsFolder() + kUserFile; }
  static std::shared_ptr<const Content> load(const std::string& path) {
    auto content = std::make_shared<Content>();
    // Taken before the file is opened: a write during the reading then has a later time than this,
    // and isCurrent refuses the content.
    content->readAt = now();
    int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    std::string text;
    if (file >= 0 && !fstat(file, &content->status)) {
      text.resize(size_t(content->status.st_size));
      ssize_t size = read(file, text.data(), text.size());
      // Fewer bytes than fstat promised count as an error, so that no change is built on half a
      // file and written over it.
      if (size < content->status.st_size) content->error = size < 0 ? errno : EIO;
      text.resize(size_t(std::max<ssize_t>(size, 0)));
    } else if (errno != ENOENT && errno != ENOTDIR) {
      // A missing file or folder does not get here: it means empty settings, without a fault, and
      // a change may create the file.
      content->error = errno;
      if (stat(path.c_str(), &content->status)) content->status = {};
    }
    if (file >= 0) close(file);
    if (content->error) content->faults.push_back(path + ": the file cannot be read");
    content->tree = readRegistry(text, path, content->faults);
    return content;
  }

  const bool machine_;
  std::mutex mutex_;
  std::string path_;
  std::shared_ptr<const Content> content_;
};

RegistryFile& fileOf(RegistryRoot root) {
  // Never destroyed: settings are also read while the process ends.
  static auto* user = new RegistryFile(false);
  static auto* machine = new RegistryFile(true);
  // HKEY_CLASSES_ROOT and HKEY_CURRENT_USER share one object, so changes to either take the same
  // lock and nest in each other.
  return root == HKEY_LOCAL_MACHINE ? *machine : *user;
}

struct Viewed {
  int views = 0;
  std::shared_ptr<const Content> user, machine;
};
thread_local Viewed viewed;

// Within a RegistryView the first read of each file fixes what this thread sees of it. Even its
// own commits stay unseen until the last view goes.
std::shared_ptr<const Content> contentOf(RegistryRoot root) {
  if (!viewed.views) return fileOf(root).content();
  std::shared_ptr<const Content>& content = root == HKEY_LOCAL_MACHINE ? viewed.machine : viewed.user;
  if (!content) content = fileOf(root).content();
  return content;
}

// Paths are joined by single backslashes, with none at either end.
std::string pathIn(RegistryRoot root, std::string_view key) {
  std::string path = kRoots[root];
  while (!key.empty()) {
    std::string_view part = key.substr(0, key.find('\\'));
    // The last part has no backslash after it, hence the minimum. "Software\Vantrel" has 16
    // characters: 9 go first, then min(8, 7) = 7, which leaves the key empty.
    key.remove_prefix(std::min(part.size() + 1, key.size()));
    if (!part.empty()) path.append("\\").append(part);
  }
  return path;
}

// Where a key is read: HKEY_CLASSES_ROOT in two places.
template <class Use>
void forEachKey(RegistryRoot root, std::string_view key, Use use) {
  // True from use ends the search; callers that gather from both places return false. The tree is
  // held just for the call, so use has to copy what it wants to keep.
  auto visit = [&](RegistryRoot in, std::string_view path) {
    auto content = contentOf(in);
    return use(content->tree, pathIn(in, path));
  };
  if (visit(root, key) || root != HKEY_CLASSES_ROOT) return;
  visit(HKEY_LOCAL_MACHINE, kMachineClasses + std::string(key));
}

// The user's file is visited first, so its spelling of a name wins over the machine's.
void addOnce(std::vector<std::string>& names, const std::string& name) {
  for (auto& known : names)
    if (equalNames(known, name)) return;
  names.push_back(name);
}

void makeFolders(const std::string& path, uint32_t rights) {
  // What follows the last slash is the file and is not made: "/etc/xdg/a.txt" tries "/etc" and
  // "/etc/xdg". For a folder that exists, mkdir may fail with something other than EEXIST, as on a
  // read-only file system, so access has the last word.
  for (size_t slash = path.find('/', 1); slash != path.npos; slash = path.find('/', slash + 1)) {
    std::string folder = path.substr(0, slash);
    if (mkdir(folder.c_str(), rights) && errno != EEXIST && access(folder.c_str(), F_OK))
      throwFileError(folder, errno);
  }
}

int waitForLock(const std::string& path, ShareLock& lock) {
  constexpr uint8_t kAlone = ShareLock::writes | ShareLock::deniesWriting;
  auto end = std::chrono::steady_clock::now() + kPatience;
  for (;;) {
    int file = openShared(path, O_RDWR | O_CREAT, 0600, kAlone, lock);
    if (file >= 0) return file;
    // EBUSY alone is worth another try; other errors are thrown at once, and EBUSY too when the
    // time is up.
    if (errno != EBUSY || std::chrono::steady_clock::now() > end) throwFileError(path, errno);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

// Nobody else writes now, so what others began and did not finish is nobody's.
void removeLeftovers(const std::string& path) {
  size_t name = path.rfind('/') + 1;
  std::string folder = path.substr(0, name);
  for (auto& left : filesIn(folder, path.substr(name) + "~*.new")) unlink((folder + left).c_str());
}

}  // namespace

RegistryView::RegistryView() {
  ++viewed.views;
}
RegistryView::~RegistryView() {
  // Views nest, and the last to go drops both contents. The count belongs to the thread, so a view
  // must end in the thread that made it.
  if (!--viewed.views) viewed = {};
}

std::optional<RegistryValue> registryValue(RegistryRoot root, std::string_view key, std::string_view name) {
  std::optional<RegistryValue> value;
  forEachKey(root, key, [&](const RegistryTree& tree, const std::string& path) {
    const RegistryKey* found = tree.find(path);
    const RegistryEntry* entry = found ? found->find(name) : nullptr;
    if (entry) value = entry->value;
    // An entry whose line has no readable value ends the search as well: the caller gets nothing,
    // rather than the machine's value.
    return entry != nullptr;
  });
  return value;
}

std::optional<std::string> registryText(RegistryRoot root, std::string_view key, std::string_view name) {
  auto value = registryValue(root, key, name);
  if (!value) return {};
  if (auto* text = std::get_if<std::string>(&*value)) return std::move(*text);
  if (auto* expandable = std::get_if<ExpandableText>(&*value)) return expandEnvironment(expandable->text);
  return {};
}

std::optional<uint32_t> registryNumber(RegistryRoot root, std::string_view key, std::string_view name) {
  auto value = registryValue(root, key, name);
  auto* number = value ? std::get_if<uint32_t>(&*value) : nullptr;
  return number ? std::optional(*number) : std::nullopt;
}

bool registryKeyExists(RegistryRoot root, std::string_view key) {
  bool exists = false;
  forEachKey(root, key, [&](const RegistryTree& tree, const std::string& path) {
    return exists = tree.find(path) != nullptr;
  });
  return exists;
}

std::vector<std::string> registryKeys(RegistryRoot root, std::string_view key) {
  std::vector<std::string> names;
  forEachKey(root, key, [&](const RegistryTree& tree, const std::string& path) {
    // The map is sorted by lower-case path, so the keys below this one are neighbours. With the
    // backslash in start, "a\bc" is not taken for a child of "a\b"; a further backslash marks a
    // deeper key, which is passed over.
    std::string start = lowerName(path) + "\\";
    for (auto k = tree.keys.lower_bound(start); k != tree.keys.end() && k->first.starts_with(start); ++k)
      if (k->first.find('\\', start.size()) == std::string::npos)
        addOnce(names, k->second.path.substr(start.size()));
    return false;
  });
  return names;
}

std::vector<std::string> registryValues(RegistryRoot root, std::string_view key) {
  std::vector<std::string> names;
  forEachKey(root, key, [&](const RegistryTree& tree, const std::string& path) {
    if (const RegistryKey* found = tree.find(path))
      for (auto& entry : found->entries)
        if (entry.value) addOnce(names, entry.name);
    return false;
  });
  return names;
}

struct RegistryChange::Impl {
  RegistryRoot root;
  RegistryFile& file;
  std::unique_lock<std::recursive_timed_mutex> turn;  // among threads
  int lockFile = -1;
  ShareLock lock;  // among processes
  Pending own;
  Pending* outer = nullptr;
  bool open = false;

  ~Impl() { end(); }
  // Runs at commit and again on destruction, also when the constructor of RegistryChange throws
  // halfway. In that case open is still false and pending stays untouched; it may belong to
  // another thread if the wait for the turn failed. The turn goes last because it guards pending.
  void end() {
    if (std::exchange(open, false)) file.pending = outer;
    lock.release();
    if (lockFile >= 0) close(std::exchange(lockFile, -1));
    if (turn) turn.unlock();
  }
};

RegistryChange::RegistryChange(RegistryRoot root) : impl_(new Impl{root, fileOf(root)}) {
  RegistryFile& file = impl_->file;
  std::string path = file.path();
  impl_->turn = std::unique_lock(file.changing, kPatience);
  if (!impl_->turn) throwFileError(path, EAGAIN);
  // Not null only if this same thread has a change open, since the turn is held. That one already
  // holds the lock among processes, and its uncommitted edits are the starting point here.
  impl_->outer = file.pending;
  if (impl_->outer) {
    impl_->own.tree = impl_->outer->tree;
  } else {
    makeFolders(path, file.folderRights());
    // The lock is on a file of its own, because commit() replaces the registry file. The content
    // is read after locking; read earlier, it could miss another process's commit, which would
    // then be overwritten.
    impl_->lockFile = waitForLock(path + ".lock", impl_->lock);
    auto content = file.content();
    // Writing over an unreadable file would lose its settings.
    if (content->error) throwFileError(path, content->error);
    impl_->own.tree = {content, &content->tree};  // keeps the whole content alive
  }
  file.pending = &impl_->own;
  impl_->open = true;
}

RegistryChange::~RegistryChange() = default;

std::optional<RegistryValue> RegistryChange::value(std::string_view key, std::string_view name) const {
  const RegistryKey* found = impl_->own.tree->find(pathIn(impl_->root, key));
  const RegistryEntry* entry = found ? found->find(name) : nullptr;
  return entry ? entry->value : std::nullopt;
}

void RegistryChange::makeKey(std::string_view key) {
  std::string path = pathIn(impl_->root, key);
  // The file has a line for each key.
  if (std::any_of(path.begin(), path.end(), [](char c) { return uint8_t(c) < 0x20; }))
    throwFileError(path, EINVAL);
  // Looking first spares the copy, and with it the write: commit() leaves the file alone while
  // nothing has changed.
  if (!impl_->own.tree->find(path)) impl_->own.change().make(path);
}

void RegistryChange::set(std::string_view key, std::string_view name, RegistryValue value) {
  makeKey(key);
  const std::string path = pathIn(impl_->root, key);
  // makeKey has made sure that the key is found. The entry is looked up again below, as known
  // points into the tree that change() may replace.
  const RegistryEntry* known = impl_->own.tree->find(path)->find(name);
  if (known && known->value == value) return;
  RegistryKey& changed = impl_->own.change().make(path);
  if (RegistryEntry* entry = changed.find(name))
    entry->value = std::move(value);
  else
    changed.entries.push_back({std::string(name), std::move(value), {}});
}

bool RegistryChange::removeValue(std::string_view key, std::string_view name) {
  const std::string path = pathIn(impl_->root, key);
  const RegistryKey* found = impl_->own.tree->find(path);
  if (!found || !found->find(name)) return false;
  RegistryKey& changed = impl_->own.change().make(path);
  // find gives a pointer into the vector, and erase needs an iterator: the second entry is at
  // distance 1 from data().
  changed.entries.erase(changed.entries.begin() + (changed.find(name) - changed.entries.data()));
  return true;
}

bool RegistryChange::removeKey(std::string_view key) {
  std::string path = lowerName(pathIn(impl_->root, key));
  if (!impl_->own.tree->keys.contains(path)) return false;
  auto& keys = impl_->own.change().keys;
  keys.erase(path);
  // Erased apart from the key itself, since others can sort between them: "a\b c" comes after
  // "a\b" but before "a\b\c", as a space is less than a backslash, and it must stay.
  auto first = keys.lower_bound(path + "\\"), end = first;
  while (end != keys.end() && end->first.starts_with(path + "\\")) ++end;
  keys.erase(first, end);
  return true;
}

void RegistryChange::commit() {
  if (!impl_->open) throwFileError(impl_->file.path(), EBADF);
  // A nested change only replaces what the outer one has gathered. If the outer one is then
  // dropped without a commit, these edits are lost with it.
  if (impl_->own.changed && impl_->outer) {
    *impl_->outer = impl_->own;
  } else if (impl_->own.changed) {
    std::string path = impl_->file.path();
    replaceFile(path, writeRegistry(*impl_->own.tree), impl_->file.rights());
    // Has to come before end(): once the lock is released, such a file may be one that another
    // process is just writing.
    removeLeftovers(path);
  }
  impl_->end();
}

void setRegistryValue(RegistryRoot root, std::string_view key, std::string_view name, RegistryValue value) {
  RegistryChange change(root);
  change.set(key, name, std::move(value));
  change.commit();
}
bool removeRegistryValue(RegistryRoot root, std::string_view key, std::string_view name) {
  RegistryChange change(root);
  // Returning without a commit drops the change, so the file is not written when there was nothing
  // to remove.
  if (!change.removeValue(key, name)) return false;
  change.commit();
  return true;
}
bool removeRegistryKey(RegistryRoot root, std::string_view key) {
  RegistryChange change(root);
  if (!change.removeKey(key)) return false;
  change.commit();
  return true;
}

std::vector<std::string> registryFaults() {
  std::vector<std::string> faults;
  // HKEY_CLASSES_ROOT is left out, as it would report the user's file twice.
  for (RegistryRoot root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE}) {
    auto content = fileOf(root).content();
    faults.insert(faults.end(), content->faults.begin(), content->faults.end());
  }
  return faults;
}

std::vector<std::string> unreadableLines(RegistryRoot root, std::string_view key) {
  std::vector<std::string> lines;
  forEachKey(root, key, [&](const RegistryTree& tree, const std::string& path) {
    const RegistryKey* found = tree.find(path);
    if (!found) return false;
    for (const RegistryEntry& entry : found->entries)
      if (!entry.value && !isComment(entry.line)) lines.push_back(entry.line);
    // The first place that has the key is the only one listed, even if all its lines could be
    // read.
    return true;
  });
  return lines;
}

std::string expandEnvironment(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    size_t first = text.find('%'), last = first == text.npos ? first : text.find('%', first + 1);
    if (last == text.npos) break;
    result += text.substr(0, first);
    auto value = environmentVariable(std::string(text.substr(first + 1, last - first - 1)).c_str());
    if (!value) {  // the second % may begin a name
      // Only the text before the second % is passed on. In "5% of %HOME%" the name " of " is
      // unknown, so "5% of " is kept and the search resumes at "%HOME%".
      result += text.substr(first, last - first);
      text.remove_prefix(last);
      continue;
    }
    result += *value;
    text.remove_prefix(last + 1);
  }
  return result.append(text);
}

void useRegistryFiles(const std::string& user, const std::string& machine) {
  fileOf(HKEY_CURRENT_USER).setPath(user);
  fileOf(HKEY_LOCAL_MACHINE).setPath(machine);
}

}  // namespace vr
