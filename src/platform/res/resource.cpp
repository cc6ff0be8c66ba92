/*
 * Indexes scripts as they are added and answers for their texts, dialogs, menus, accelerators and
 * files by id or name. Texts are stored at once; the rest is only located and is read on the first
 * request, under a lock, and then kept. What one set lacks is looked up in its fallback. Answers
 * are pointers and views into the set, so the program-wide sets at the end are replaced but not
 * deleted. Adding takes no lock and has to be finished before other threads ask.
 */
#include "platform/res/resource.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <deque>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <mutex>
#include <unordered_map>

#include "platform/base/ascii.h"
#include "platform/base/error.h"
#include "platform/base/text.h"
#include "platform/res/check.h"
#include "platform/res/reader.h"
#include "platform/system/library.h"

namespace vr {
namespace fs = std::filesystem;
namespace {

// Id 130 is entry 2 of group 2. A group is made when its first text arrives. Presence is told by
// `data()`, not by the length, so that an empty text can still be a text.
constexpr size_t kGroup = 64;                            // ids of texts come in groups
using TextGroup = std::array<std::string_view, kGroup>;  // without data: no text

struct TextSource {
  TextEntry entry;
  Place place;
};
// Found when its script is added, read when somebody asks for it.
template <class T>
struct Section {
  // Where the section begins; the reader counts its lines from here, so that faults name the right
  // line of the script.
  Place place;
  // A view into the bytes of the script, from the section's first line to the next line that is
  // not indented.
  std::string_view text;
  std::unique_ptr<const T> read;
};
template <class T>
using Sections = std::unordered_map<uint16_t, Section<T>>;
struct File {
  Place place;
  std::string path;
  std::unique_ptr<const std::string> read;
};

[[noreturn]] void failTwice(const Place& place, const std::string& what, const Place& first) {
  fail(place, what + " stands in " + nameOf(first) + " already");
}

// The kind comes first, so a picture and an icon may both be called 12. Letters are raised, so
// "logo" and "LOGO" are the same file.
std::string fileKey(FileKind kind, std::string_view idOrName) {
  std::string key(1, char('0' + int(kind)));
  for (char c : idOrName) key += upperLetter(c);
  return key;
}

// Opens at the end to learn the size and then goes back to read. An empty file gives an empty
// string; a file that cannot be opened or read in full gives none.
std::optional<std::string> bytesOf(const fs::path& path) {
  std::error_code error;
  if (!fs::is_regular_file(path, error)) return {};
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  std::string bytes(file ? size_t(file.tellg()) : 0, '\0');
  if (!file.seekg(0).read(bytes.data(), std::streamsize(bytes.size()))) return {};
  return bytes;
}

// The lengths are tested before `within` looks at two neighbouring characters, so it does not read
// past the end.
bool isLanguage(std::string_view name) {  // "de", "pt-BR"
  auto within = [&](size_t at, char low, char high) {
    return name[at] >= low && name[at] <= high && name[at + 1] >= low && name[at + 1] <= high;
  };
  return (name.size() == 2 || (name.size() == 5 && name[2] == '-' && within(3, 'A', 'Z'))) &&
         within(0, 'a', 'z');
}

}  // namespace

struct Resources::Data {
  // A deque, because places point to the scripts and views point into their bytes: adding at the
  // end does not move earlier elements. The same holds for `ownTexts`.
  std::deque<Script> scripts;
  std::deque<std::string> ownTexts;  // those that differ from how they are written
  std::array<std::unique_ptr<TextGroup>, 0x10000 / kGroup> groups;
  std::vector<TextSource> texts;
  Sections<DialogTemplate> dialogs;
  Sections<MenuTemplate> menus;
  Sections<std::vector<Accelerator>> accelerators;
  std::unordered_map<std::string, File> files;
  uint32_t version = 0;
  // Shared, so the fallback lives on when the Resources it came from is gone, as loadResources
  // needs.
  std::shared_ptr<Data> fallback;
  // Guards the `read` members of sections and files, the only things that change on a request.
  std::mutex reading;

  // Each statement begins at the margin, and its method takes all of its lines, so the loop always
  // stands at the next statement. A fault throws and leaves what was added before it in place.
  void add(const Script& script) {
    struct Statement {
      std::string_view word;
      void (Data::*add)(Lines&);
    };
    constexpr Statement kStatements[] = {
        {"strings", &Data::addTexts},
        {"dialog", &Data::addSection<&Data::dialogs>},
        {"menu", &Data::addSection<&Data::menus>},
        {"accelerators", &Data::addSection<&Data::accelerators>},
        {"pictures", &Data::addFiles<FileKind::Picture>},
        {"icons", &Data::addFiles<FileKind::Icon>},
        {"cursors", &Data::addFiles<FileKind::Cursor>},
        {"files", &Data::addFiles<FileKind::Data>},
        {"version", &Data::addVersion},
    };
    Lines lines({&script, 0}, script.bytes);
    while (!lines.ended()) {
      const Line& line = lines.peek();
      std::string_view word = line.peek().chars;
      auto found = std::find_if(std::begin(kStatements), std::end(kStatements),
                                [&](auto& s) { return s.word == word && line.indent == 0; });
      if (found == std::end(kStatements))
        fail(line.place,
             "\"" + std::string(word) + "\" begins nothing" +
                 (line.indent ? "; is the line indented too far?" : "; is the line not indented?"));
      (this->*found->add)(lines);
    }
  }

  // Only finds where the section ends. What stands inside it is read by ask(), so a fault there
  // shows on the first request or in check().
  template <auto sections>
  void addSection(Lines& lines) {
    Line head = lines.take();
    std::string kind(head.take().chars);
    uint16_t id = head.takeId();
    while (lines.below(0)) lines.take();
    const std::string& bytes = head.place.script->bytes;
    const char* end = lines.ended() ? bytes.data() + bytes.size() : lines.peek().start;
    // try_emplace leaves an existing entry alone, so the message can name the place of the first.
    auto [section, isNew] = (this->*sections).try_emplace(id);
    if (!isNew) failTwice(head.place, kind + " " + std::to_string(id), section->second.place);
    section->second.place = head.place;
    section->second.text = {head.start, size_t(end - head.start)};
  }

  // Before the text may stand "c" or "plain" and one name, in any order. A second name ends in the
  // message about words that cannot stand there.
  void addTexts(Lines& lines) {
    Line head = lines.take();
    head.take();
    head.mustEnd();
    while (lines.below(0)) {
      Line line = lines.take();
      TextEntry entry{line.takeId(), {}, {}, TextForm::Numbered, false};
      Token token = line.take();
      for (; token.kind == Token::Word; token = line.take()) {
        if (token.chars == "c")
          entry.form = TextForm::C;
        else if (token.chars == "plain")
          entry.form = TextForm::Plain;
        else if (entry.name.empty() && isName(token.chars))
          entry.name = token.chars;
        else
          fail(line.place, "\"" + std::string(token.chars) + "\" cannot stand before a text");
      }
      if (token.kind != Token::Text) fail(line.place, "a text in quotes is missing here");
      entry.own = token.own;
      entry.text = token.chars;
      // A text goes on with more quotes on its line or with lines indented below it. Only such
      // texts and those with escapes are built in `ownTexts`; the others stay views into the
      // script.
      bool goesOn = line.peek().kind == Token::Text || lines.below(line.indent);
      if (goesOn || token.escaped) {
        std::string text = textOf(token, line.place);
        if (line.peek().kind == Token::Text) text += line.takeText(&entry.own);
        line.mustEnd();
        while (lines.below(line.indent)) {
          Line more = lines.take();
          text += more.takeText(&entry.own);
          more.mustEnd();
        }
        entry.text = ownTexts.emplace_back(std::move(text));
      }
      line.mustEnd();
      addText(entry, line.place);
    }
  }
  void addText(const TextEntry& entry, const Place& place) {
    auto& group = groups[entry.id / kGroup];
    if (!group) group = std::make_unique<TextGroup>();
    std::string_view& text = (*group)[entry.id % kGroup];
    // The group tells at once whether the id is taken. The slow search through all texts runs only
    // for a duplicate, to find the place of the first.
    if (text.data())
      for (auto& first : texts)
        if (first.entry.id == entry.id) failTwice(place, "text " + std::to_string(entry.id), first.place);
    text = entry.text;
    texts.push_back({entry, place});
  }

  template <FileKind kind>
  void addFiles(Lines& lines) {
    Line head = lines.take();
    head.take();
    head.mustEnd();
    while (lines.below(0)) {
      Line line = lines.take();
      std::string name(line.take().chars);
      fs::path path = line.takeText();
      line.mustEnd();
      // Compares whole parts of the path, so "a..b" is allowed and "a/../b" is not.
      if (path.is_absolute() || std::find(path.begin(), path.end(), "..") != path.end())
        fail(line.place, "a file lies beside its script or below it");
      auto [file, isNew] = files.try_emplace(fileKey(kind, name));
      if (!isNew) failTwice(line.place, "\"" + name + "\"", file->second.place);
      file->second.place = line.place;
      // Paths count from the script's own folder: "img/x.png" in "res/de/a.res" is
      // "res/de/img/x.png".
      file->second.path = fs::path(line.place.script->name).parent_path() / path;
    }
  }

  // Each number fills one byte, the first the highest, hence the limit of 255: "8.5" gives
  // 0x08050000. A later statement replaces an earlier one.
  void addVersion(Lines& lines) {  // "8.5" is 8.5.0.0
    Line line = lines.take();
    line.take();
    std::string_view numbers = line.take().chars;
    line.mustEnd();
    version = 0;
    for (int shift = 24; shift >= 0; shift -= 8) {
      uint32_t number = 0;
      size_t end = std::min(numbers.find('.'), numbers.size());
      if (!readNumber(numbers.substr(0, end), number, 255))
        fail(line.place, "a version is written like 8.5.0.1");
      version |= number << shift;
      numbers.remove_prefix(std::min(end + 1, numbers.size()));
      if (numbers.empty()) return;
    }
    fail(line.place, "a version has at most four numbers");
  }

  // The lock makes sure that a section is read once even if two threads ask together. The result
  // is stored only when reading succeeded, so a faulty section throws again on each request. Once
  // stored it is not replaced, and the pointer stays good as long as the Data.
  template <class T>
  const T* ask(Section<T>& section) {
    std::lock_guard lock(reading);
    if (!section.read) {
      Lines lines({section.place.script, section.place.line - 1}, section.text);  // the line before the first
      auto made = std::make_unique<T>();
      vr::read(lines, *made);
      section.read = std::move(made);
    }
    return section.read.get();
  }
  // Works like the one for sections; a file that could not be read is tried again next time.
  const std::string* ask(File& file) {
    std::lock_guard lock(reading);
    if (!file.read) {
      auto bytes = bytesOf(file.path);
      if (!bytes) fail(file.place, "the file " + file.path + " cannot be read");
      file.read = std::make_unique<std::string>(std::move(*bytes));
    }
    return file.read.get();
  }
  // Walks from the set itself through its fallbacks, and the first that has the key answers. A
  // fault in that entry throws and does not lead on to the fallback. Null means that none has it.
  // The `at` serves only to name the return type and is not run.
  template <auto entries, class Key>
  static auto find(Data* data, const Key& key) -> decltype(data->ask((data->*entries).at(key))) {
    for (; data; data = data->fallback.get()) {
      auto found = (data->*entries).find(key);
      if (found != (data->*entries).end()) return data->ask(found->second);
    }
    return nullptr;
  }
};

Resources::Resources() : data_(std::make_shared<Data>()) {}
Resources::~Resources() = default;
// Moving hands over the pointer while the Data stays where it is, so earlier answers remain good.
Resources::Resources(Resources&&) noexcept = default;
Resources& Resources::operator=(Resources&&) noexcept = default;

void Resources::add(std::string_view script, std::string_view fileName) {
  // Has to go before the script is copied, or it would become part of the first word.
  dropBeginning(script, kByteOrderMark);  // some editors begin a file with it
  data_->add(data_->scripts.emplace_back(Script{std::string(fileName), std::string(script)}));
}

// Folders named like a language are not entered, since their scripts would repeat the ids of the
// general ones. The test does not apply to `folder` itself, so loadResources can read a language's
// folder with the same method.
void Resources::addFolder(const std::string& folder) {
  std::vector<std::string> paths;
  std::error_code error;
  for (fs::recursive_directory_iterator i(folder, error), end; !error && i != end; i.increment(error)) {
    if (isLanguage(i->path().filename().string())) i.disable_recursion_pending();
    if (i->path().extension() == ".res") paths.push_back(i->path());
  }
  if (error) throw CResourceException(folder + ": the folder cannot be read");
  // The order in which a folder is listed is not fixed; sorting makes it certain which of two
  // duplicates counts as the first.
  std::sort(paths.begin(), paths.end());
  for (auto& path : paths) {
    auto bytes = bytesOf(path);
    if (!bytes) throw CResourceException(path + ": the file cannot be read");
    add(*bytes, path);
  }
}

// Shares the other's data, so what is added there later is seen here too. The chain must not lead
// back to this set, or a search for something missing would not end.
void Resources::fallBackTo(const Resources& other) {
  data_->fallback = other.data_;
}

const DialogTemplate* Resources::dialog(uint16_t id) const {
  return Data::find<&Data::dialogs>(data_.get(), id);
}
const MenuTemplate* Resources::menu(uint16_t id) const {
  return Data::find<&Data::menus>(data_.get(), id);
}
const std::vector<Accelerator>* Resources::accelerators(uint16_t id) const {
  return Data::find<&Data::accelerators>(data_.get(), id);
}
const std::string* Resources::file(FileKind kind, std::string_view idOrName) const {
  return Data::find<&Data::files>(data_.get(), fileKey(kind, idOrName));
}
const std::string* Resources::picture(uint16_t id) const {
  return file(FileKind::Picture, std::to_string(id));
}
uint32_t Resources::version() const {
  return data_->version;
}

std::optional<std::string_view> Resources::textView(uint32_t id) const {
  // Larger ids would reach past the groups.
  if (id >= 0x10000) return {};
  for (Data* data = data_.get(); data; data = data->fallback.get()) {
    const TextGroup* group = data->groups[id / kGroup].get();
    if (group && (*group)[id % kGroup].data()) return (*group)[id % kGroup];
  }
  return {};
}
std::optional<std::string> Resources::text(uint32_t id) const {
  auto found = textView(id);
  if (!found) return {};
  return std::string(*found);
}

// Lists this set's own texts, without those of the fallback.
std::vector<TextEntry> Resources::texts() const {
  std::vector<TextEntry> entries;
  for (auto& text : data_->texts) entries.push_back(text.entry);
  std::sort(entries.begin(), entries.end(), [](auto& a, auto& b) { return a.id < b.id; });
  return entries;
}

// Reads everything this set has and collects the faults instead of stopping at the first. The
// fallback is not checked, though a picture may be looked up through it.
std::vector<std::string> Resources::check() const {
  std::vector<std::string> faults;
  auto askAll = [&](auto& entries, auto&& look) {
    // The try stands inside the loop, so after a fault the next entry still gets its turn.
    for (auto& [key, entry] : entries) try {
        look(*data_->ask(entry), entry.place);
      } catch (const CResourceException& e) {
        faults.push_back(e.place);
      }
  };
  askAll(data_->dialogs, [&](const DialogTemplate& dialog, const Place& place) {
    for (auto& fault : misplacedControls(dialog)) faults.push_back(nameOf(place) + ": " + fault);
    for (auto& fault : picturesMissingFor(dialog, *this)) faults.push_back(nameOf(place) + ": " + fault);
  });
  auto nothing = [](auto&, const Place&) {
  };
  askAll(data_->menus, nothing);
  askAll(data_->accelerators, nothing);
  askAll(data_->files, nothing);
  // A repeated name is accepted when it is added and reported only here; each later one is
  // compared with the first.
  std::unordered_map<std::string_view, Place> names;
  for (auto& [entry, place] : data_->texts) {
    auto fault = placeholderFault(entry.text, entry.form);
    if (!fault.empty()) faults.push_back(nameOf(place) + ": " + fault);
    if (entry.name.empty()) continue;
    auto [first, isNew] = names.try_emplace(entry.name, place);
    if (!isNew)
      faults.push_back(nameOf(place) + ": the name " + std::string(entry.name) + " stands in " +
                       nameOf(first->second) + " already");
  }
  for (auto& script : data_->scripts)
    if (!isValidText(script.bytes)) faults.push_back(script.name + ": the file is not UTF-8");
  // The maps have no fixed order; sorting gives the same list on each run.
  std::sort(faults.begin(), faults.end());
  return faults;
}

// ---- those in force

std::string resourceFolder() {
  static const std::string folder = fs::path(modulePath()).parent_path() / "res";
  return folder;
}

static const std::string folderAtStart = resourceFolder();  // before the program goes to another folder

// None means that the folder is not there or the language is not a valid name with a folder of its
// own. Faults in the scripts throw instead. Without a language the general set is answered alone;
// otherwise the translated one comes first and the general one fills its gaps.
std::optional<Resources> loadResources(const std::string& folder, std::string_view language) {
  std::error_code error;
  if (!fs::is_directory(folder, error)) return {};
  Resources general;
  if (language.empty()) {
    general.addFolder(folder);
    return general;
  }
  std::string own = folder + "/" + std::string(language);
  if (!isLanguage(language) || !fs::is_directory(own, error)) return {};
  Resources translated;
  translated.addFolder(own);
  general.addFolder(folder);
  translated.fallBackTo(general);
  return translated;
}

namespace {
// Held while a set is put in force. Readers do without it and go by the atomic pointer.
std::mutex changing;
std::atomic<Resources*> inForce;

// Whoever read the earlier ones may still hold what they answered: they are never deleted.
void putInForce(Resources next) {
  // The deque is not destroyed at the program's end either, so code that runs late can still use
  // its pointers. Adding to it leaves earlier sets where they are. The release goes with the
  // acquire in resources(), so a thread that sees the pointer sees the finished set.
  static auto& all = *new std::deque<Resources>;
  inForce.store(&all.emplace_back(std::move(next)), std::memory_order_release);
}
}  // namespace

Resources& resources() {
  if (auto* found = inForce.load(std::memory_order_acquire)) return *found;
  std::lock_guard lock(changing);
  // Asked again under the lock, since another thread may have been faster. A missing folder gives
  // an empty set. If loading throws, nothing is in force and the next call tries again.
  if (!inForce.load()) putInForce(loadResources(resourceFolder()).value_or(Resources()));
  return *inForce.load();
}
// A reference from an earlier call of resources() still means the earlier set; only new calls get
// this one.
void useResources(Resources next) {
  std::lock_guard lock(changing);
  putInForce(std::move(next));
}
std::optional<std::string> LoadString(uint32_t id) {
  return resources().text(id);
}

}  // namespace vr
