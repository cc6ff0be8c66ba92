/*
 * Loads a dictionary from unpacked table files, a metadata host or a stream, and shares it among
 * callers on the same thread. What is loaded sits in one Contents object that is exchanged as a
 * whole, so a failed load puts the former one back. Both loaders here first check the version and
 * make the roots in start, then read the sources, the master view and the other views, in that
 * order. The list of open catalogs holds weak pointers: the callers own the catalogs, and dropping
 * an entry only ends its sharing.
 */
#include "database/dictionary/catalog.h"

#include <algorithm>
#include <mutex>

#include "database/dictionary/files/table_libraries.h"
#include "database/dictionary/metadata.h"
#include "database/sources/host_description.h"
#include "framework/base/text.h"
#include "platform/base/ascii.h"

namespace vr {
namespace {

// The catalogs that can be shared. A catalog is loaded outside of the lock: only its own thread has it.
struct OpenCatalogs {
  std::mutex lock;
  // Weak pointers keep no catalog alive. Expired ones stay until the next catalog is entered or a
  // thread's catalogs are closed.
  std::vector<std::weak_ptr<DictStoredCatalog>> list;
};

OpenCatalogs& openCatalogs() {
  static OpenCatalogs catalogs;
  return catalogs;
}

// For a catalog from records, and for files that do not open: nothing is found in it.
struct EmptyTableFile final : DictTableFile {
  bool GetFirst() override { return false; }
  bool GetNext() override { return false; }
  bool Seek(uint32_t) override { return false; }
  std::string_view GetRecord() const override { return {}; }
};

// "1.1B". What is no number counts as 0.
DictVersion versionOf(std::string_view text) {
  const auto numberAt = [&](size_t start) {
    uint16_t number = 0;
    // The number wraps at 65536, so "70000" gives 4464.
    for (; start < text.size() && isAsciiDigit(text[start]); ++start)
      number = uint16_t(number * 10 + (text[start] - '0'));
    return number;
  };
  const size_t point = text.find('.');
  // "10.2C" gives 10, 2 and 'C'. Without a point the second number is 0. The last character is
  // taken as the letter whatever it is.
  return {numberAt(0), point == text.npos ? uint16_t(0) : numberAt(point + 1),
          text.empty() ? '\0' : text.back()};
}

}  // namespace

// ---- The open catalogs

bool DictStoredCatalog::findShared(const std::string& path, std::shared_ptr<DictCatalog>& catalog) {
  // The path goes through the same conversion as the location of an open catalog, so that the two
  // texts can be compared.
  const std::string wanted = DBFileLocation::FromPath(path).GetFullPath();
  const std::lock_guard guard(openCatalogs().lock);
  for (const auto& entry : openCatalogs().list) {
    const std::shared_ptr<DictStoredCatalog> open = entry.lock();
    // A catalog is handed only to the thread that it belongs to. The same file opened on two
    // threads gives two catalogs.
    if (!open || open->threadId_ != currentThreadId() || open->GetLocation().GetFullPath() != wanted)
      continue;
    catalog = open;
    return true;
  }
  return false;
}

template <class Load>
ErrorCode DictStoredCatalog::make(std::shared_ptr<DictCatalog>& catalog, DictSharing sharing, Load load) {
  const auto made = std::make_shared<DictStoredCatalog>();
  // The caller's pointer is set only after a successful load; on an error it keeps its old value.
  if (auto e = load(*made)) return e;
  catalog = made;
  // A catalog opened anew is not entered in the list, so findShared cannot hand it to anyone else.
  if (sharing == DictSharing::OpenAnew) return 0;
  const std::lock_guard guard(openCatalogs().lock);
  std::erase_if(openCatalogs().list, [](const auto& entry) { return entry.expired(); });
  openCatalogs().list.push_back(made);
  return 0;
}

ErrorCode DictCatalog::OpenFile(const std::string& path, const std::string& connectText,
                                std::shared_ptr<DictCatalog>& catalog, DictSharing sharing) {
  // A catalog from metadata is neither looked for nor entered: each call loads its own, whatever
  // sharing was asked for.
  if (!connectText.empty())
    return DictStoredCatalog::make(catalog, DictSharing::OpenAnew, [&](DictStoredCatalog& made) {
      return made.openMetadataAt(connectText, path);
    });
  if (sharing == DictSharing::Share && DictStoredCatalog::findShared(path, catalog)) return 0;
  return DictStoredCatalog::make(catalog, sharing, [&](DictStoredCatalog& made) -> ErrorCode {
    // A "qry" file is read as one stream and closed when the load returns. Any other file goes
    // through Reopen, which unpacks it into tables.
    if (!hasFileExtension(path, "qry")) return made.Reopen(path);
    std::unique_ptr<QMTLVFile> file;
    if (auto e = QMOpenDiskFile(path, CFile::modeRead | CFile::shareDenyWrite, file)) return e;
    return made.LoadFromStream(*file, path, /*followsReference=*/true);
  });
}

ErrorCode DictStoredCatalog::Create(QMTLVFile& file, const std::string& path, DictSharing sharing,
                                    std::shared_ptr<DictCatalog>& catalog) {
  // When the catalog is already open, nothing is read from the file.
  if (sharing == DictSharing::Share && findShared(path, catalog)) return 0;
  return make(catalog, sharing,
              [&](DictStoredCatalog& made) { return made.LoadFromStream(file, path, true); });
}

void DictStoredCatalog::CloseThreadCatalogs(uint32_t threadId) {
  const std::lock_guard guard(openCatalogs().lock);
  std::erase_if(openCatalogs().list, [threadId](const auto& entry) {
    const std::shared_ptr<DictStoredCatalog> catalog = entry.lock();
    // Holders of a dropped catalog can go on using it, but the next OpenFile for its path loads
    // another.
    return !catalog || catalog->threadId_ == threadId;
  });
}

void DictStoredCatalog::CloseAll() {
  {
    // The inner block releases the lock before the libraries are unloaded.
    const std::lock_guard guard(openCatalogs().lock);
    openCatalogs().list.clear();
  }
  UnloadLibraries();
}

DictStoredCatalog::DictStoredCatalog() : contents_(std::make_unique<Contents>()) {}

DictStoredCatalog::~DictStoredCatalog() {
  // This is done by hand while contents_ still points at the object, because parts that are being
  // deleted may reach others through the catalog.
  contents_->Clear();
}

// ---- Loading

// Deletes the parts from the last to the first. While one is deleted, it may still ask the catalog for those
// that it refers to.
void DictStoredCatalog::Contents::Clear() {
  views.clear();
  fieldManager.reset();
  masterView.reset();
  physicalTables.reset();
}

ErrorCode DictStoredCatalog::replaceContents(const std::string& path,
                                             const std::function<ErrorCode()>& load) {
  // The new contents are put in place before the load, since the loading methods write to
  // contents_ and the parts they make look there. The former ones are kept aside until the result
  // is known.
  std::unique_ptr<Contents> former = std::exchange(contents_, std::make_unique<Contents>());
  contents_->location = DBFileLocation::FromPath(path);
  const ErrorCode result = guarded(load);
  if (result) {
    // The half-loaded parts go while their own contents are still the catalog's. Only then do the
    // former contents return.
    contents_->Clear();
    contents_.swap(former);
  } else {
    former->Clear();
  }
  isModified_ = false;
  return result;
}

// The roots of everything that is loaded.
ErrorCode DictStoredCatalog::start(const DictVersion& version) {
  // The version is checked before anything is built, so no part is made for a dictionary that
  // cannot be read.
  if (!isReadable(version)) return QMSetError(error::dictionaryIntegrityError);
  contents_->version = version;
  contents_->physicalTables = std::make_unique<DBTableSourceList>(*this);
  contents_->masterView = std::make_unique<DictDictionaryView>(*this, 1);
  // The manager is built on the master view, which must therefore exist first and, in Clear, go
  // later.
  contents_->fieldManager = std::make_unique<DictFieldManager>(*contents_->masterView);
  return 0;
}

ErrorCode DictStoredCatalog::Reopen(const std::string& path) {
  return replaceContents(path, [&] { return loadFromFiles(path); });
}

ErrorCode DictStoredCatalog::loadFromFiles(const std::string& path) {
  // The extension alone decides the format: "dct" means Btrieve tables, and anything else is taken
  // as xBase.
  const DictTableFormat& format = hasFileExtension(path, "dct") ? kBtrieveTables : kXbaseTables;
  contents_->files = std::make_unique<DictUnpackedTables>(format);
  DictUnpackedTables& files = *contents_->files;
  if (auto e = files.Unpack(path)) return e;

  size_t viewCount = 0;
  if (auto e = readHeader(files[DictFile::Header], viewCount)) return e;
  if (auto e = files.Open(DictFileSet::Physical)) return e;
  // The result is held back until the set is closed, so that an error does not leave it open. The
  // same is done with the views below.
  ErrorCode result = GetFieldManager().LoadSourcesFromCatalog();
  files.Close(DictFileSet::Physical);
  if (result) return result;

  if (auto e = files.Open(DictFileSet::View)) return e;
  result = loadViews(viewCount);
  // Older dictionaries have no table of security entries.
  if (!result && format.isXbase) result = checkSecurity();
  files.Close(DictFileSet::View);
  return result;
}

ErrorCode DictStoredCatalog::readHeader(DictUnpackedTable& header, size_t& viewCount) {
  if (auto e = header.Open()) return e;
  ErrorCode result = header.Read(DictSearch::StepFirst);
  if (!result) {
    DictRow row = header.GetRow();
    const std::string letter = row.Text("VerLetter");
    contents_->name = row.Text("DictName");
    contents_->helpText = row.Text("HelpText");
    contents_->lastId = row.Number("DictID");
    viewCount = row.Number("NViews");
    const DictVersion version{uint16_t(row.Number("VerMajor")), uint16_t(row.Number("VerMinor")),
                              letter.empty() ? '\0' : letter[0]};
    // The values are fetched without a test for each, and one question at the end tells whether
    // all could be read. start must not see a version from a failed read.
    result = row.Result();
    if (!result) result = start(version);
  }
  // An error in closing is dropped; what counts is whether the header was read.
  static_cast<void>(header.Close());
  return result;
}

// A view that cannot be loaded is left out. The others do not need it.
ErrorCode DictStoredCatalog::loadViews(size_t count) {
  DictUnpackedTable& rows = (*contents_->files)[DictFile::Views];
  // The first row is the master view, and the count covers only those after it. With a count of 2,
  // three rows are read, and fewer rows make the dictionary invalid.
  if (auto e = rows.Read(DictSearch::First)) return QMSetError(error::dictionaryIntegrityError, e);
  if (auto e = GetMasterView().LoadFromCatalog(rows.GetRow())) return e;
  uint32_t id = GetMasterView().AsDocument().GetID();
  for (; count > 0; --count) {
    if (auto e = rows.Read(DictSearch::Next)) return QMSetError(error::dictionaryIntegrityError, e);
    // The views lie in the order of their ids. Only a forged dictionary repeats one.
    const uint32_t before = std::exchange(id, rows.GetRow().Number("ViewID"));
    // A repeated row is skipped but still uses up one of the count. After a master view with the
    // id 1, the rows 2, 2, 3 give two views. A row that repeats the master's id is skipped as
    // well.
    if (id == before) continue;
    // Any id but 0 does until the view's own is loaded; 0 would use up one of the catalog's.
    auto view = std::make_unique<DictDictionaryView>(*this, 1);
    if (!view->LoadFromCatalog(rows.GetRow())) contents_->views.push_back(std::move(view));
  }
  return 0;
}

ErrorCode DictStoredCatalog::checkSecurity() {
  // The entries come in the order of their ids. Those of the dictionary itself have the id 0.
  constexpr uint32_t kDictionaryId = 0, kLogOnEntry = 3;
  DictUnpackedTable& entries = (*contents_->files)[DictFile::Security];
  ErrorCode result = entries.Read(DictSearch::First);
  for (; !result; result = entries.Read(DictSearch::Next)) {
    DictRow row = entries.GetRow();
    // The first entry with another id ends the search, because the dictionary's own entries come
    // before it.
    if (row.Number("SecurID") != kDictionaryId) return 0;
    if (row.Number("SecurType") != kLogOnEntry) continue;
    // An entry without a name asks for no log-on.
    return row.Text("FormName").empty() ? ErrorCode{} : QMSetError(error::filePermissionError);
  }
  // Reaching the end without a log-on entry is the normal case and no error.
  return result == error::endOfFile ? ErrorCode{} : result;
}

// Behind the path, a line feed and the name of a view may follow.
ErrorCode DictStoredCatalog::openMetadataAt(const std::string& connectText, const std::string& place) {
  const size_t end = std::min(place.find('\n'), place.size());
  // "shop", a line feed and "Orders" give the path "shop" and the view "Orders". Without a line
  // feed, end is already the size; the second min keeps substr from throwing and leaves the view
  // name empty.
  const std::string path = place.substr(0, end), viewName = place.substr(std::min(end + 1, place.size()));
  return replaceContents(path, [&] {
    contents_->name = path;
    contents_->connectText = connectText;
    if (auto e = openMetadata(connectText, path, contents_->description)) return e;
    return loadFromMetadata(viewName);
  });
}

ErrorCode DictStoredCatalog::loadFromMetadata(std::string_view viewName) {
  HostProperties host(*contents_->description);
  const std::string version = host.Text("version"), security = host.Text("security");
  const DictHostObject::Items views = host.Items("views");
  // One question covers all three properties, and it comes before any of them is used.
  if (auto e = host.Result()) return e;
  if (!security.empty()) return QMSetError(error::filePermissionError);
  if (auto e = start(versionOf(version))) return e;
  if (auto e = GetFieldManager().LoadSourcesFromHost()) return e;
  if (auto e = GetMasterView().LoadFromHost(*contents_->description, DictView::HostKind::Dictionary))
    return e;

  for (const auto& item : views) {
    HostProperties properties(*item);
    const std::string name = properties.Text("name");
    if (auto e = properties.Result()) return e;
    // Only the view that was asked for is loaded. When no name fits, or that view fails to load,
    // the catalog still opens with its master view.
    if (name != viewName) continue;
    auto view = std::make_unique<DictDictionaryView>(*this, 0);
    if (!view->LoadFromHost(*item, DictView::HostKind::View)) contents_->views.push_back(std::move(view));
    return 0;
  }
  return 0;
}

// ---- What it is

void DictStoredCatalog::SetName(std::string_view name) {
  contents_->name = name;
  MarkModified();
}

void DictStoredCatalog::SetHelpText(std::string_view text) {
  contents_->helpText = text;
  MarkModified();
}

std::string DictStoredCatalog::GetBaseFolder() const {
  return contents_->location.folder;
}

void DictStoredCatalog::UpdateRelativeLocations() {
  GetPhysicalTables().RebaseTables();
  for (const auto& view : contents_->views) view->UpdateRelativeLocations(GetBaseFolder());
}

// ---- The views

DictView* DictStoredCatalog::FindViewByName(std::string_view name) const {
  for (const auto& view : contents_->views)
    if (view->GetName() == name) return view.get();
  return nullptr;
}

DictView* DictStoredCatalog::FindViewById(uint32_t id) const {
  for (const auto& view : contents_->views)
    if (view->AsDocument().GetID() == id) return view.get();
  return nullptr;
}

void DictStoredCatalog::AddView(std::unique_ptr<DictView> view) {
  contents_->views.push_back(std::move(view));
  MarkModified();
}

std::unique_ptr<DictView> DictStoredCatalog::RemoveView(DictView& view) {
  auto& views = contents_->views;
  const auto found = std::ranges::find_if(views, [&](const auto& own) { return own.get() == &view; });
  if (found == views.end()) return nullptr;
  // The pointer is moved out before the erase, which would otherwise delete the view. From here on
  // the caller owns it.
  std::unique_ptr<DictView> removed = std::move(*found);
  views.erase(found);
  MarkModified();
  return removed;
}

DictQueryView* DictStoredCatalog::FindQuery() const {
  for (const auto& view : contents_->views)
    if (auto* query = dynamic_cast<DictQueryView*>(view.get())) return query;
  return nullptr;
}

DictDocument* DictStoredCatalog::GetDocument() {
  // A query goes before the other views, wherever it stands in the list. The document still
  // belongs to the catalog, and without any view the answer is null.
  if (DictQueryView* query = FindQuery()) return query;
  return contents_->views.empty() ? nullptr : &contents_->views.front()->AsDocument();
}

bool DictStoredCatalog::RemoveDictionaryTable(DictTable& table) {
  // The source is fetched first, because the table must not be asked after RemoveTable. A table
  // without a source is not removed, and nothing is marked as modified.
  DBTableSource* physical = table.GetPhysicalTable();
  if (!physical) return false;
  GetMasterView().ForgetSource(*physical);
  // All views must let go of the source before Remove takes it out of the list below, or they
  // would still refer to it.
  for (const auto& view : contents_->views) view->ForgetSource(*physical);
  GetMasterView().RemoveTable(table);
  GetPhysicalTables().Remove(*physical);
  MarkModified();
  return true;
}

// ---- The files

// Sources ask for the files before they know whether they lack anything. So these open when one is read.
bool DictStoredCatalog::OpenFieldFiles() {
  // This only counts the user. Each call needs one CloseFiles to match it.
  ++fieldFileUsers_;
  return true;
}

void DictStoredCatalog::CloseFiles() {
  // Only the last user closes the files, and only if a read has opened them. With two users, the
  // first call leaves them open.
  if (--fieldFileUsers_ == 0 && std::exchange(fieldFilesAreOpen_, false)) contents_->files->CloseFieldFiles();
}

DictTableFile& DictStoredCatalog::GetTableFile(DictFile file) {
  static EmptyTableFile empty;
  // A catalog without files, such as one from metadata, answers with an empty table, so callers
  // need no test for null.
  if (!contents_->files) return empty;
  if (fieldFileUsers_ > 0 && !fieldFilesAreOpen_) {
    // An error also gives the empty table. The flag then stays false, so the next read tries to
    // open the files again.
    if (contents_->files->OpenFieldFiles()) return empty;
    fieldFilesAreOpen_ = true;
  }
  return (*contents_->files)[file];
}

ErrorCode DictStoredCatalog::CountLoadedRows(size_t count) {
  // Subtracting from the limit keeps a huge count from wrapping the sum. With a limit of 100 and
  // 90 rows loaded, 10 more are accepted; 11 are refused and the total stays at 90.
  if (count > kMostLoadedRows - contents_->loadedRows) return QMSetError(error::dictionaryIntegrityError);
  contents_->loadedRows += count;
  return 0;
}

std::unique_ptr<DictTable> DictStoredCatalog::CreateFormulaTable(std::string_view name,
                                                                 std::string_view helpText) {
  // The table is entered nowhere here; it belongs to the caller.
  return std::make_unique<DictStoredTable>(*this, nullptr, name, helpText, 1);
}

}  // namespace vr
