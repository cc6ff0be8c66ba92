/*
 * Holds a view's tables, the links between them and its lists of stored queries and graphics, and
 * moves them to and from a record stream, the catalog's files or a host's description. Every load
 * brings in the tables before the links, because links refer to tables. Loads from the catalog or
 * a host leave the tables' fields for their first opening, while a stream delivers them at once.
 * Adding, removing or renaming an entry marks the catalog as modified. With the catalog's
 * `saveUsedOnly`, saving writes only what is marked.
 */
#include "database/dictionary/view.h"

#include <algorithm>
#include <unordered_set>

#include "database/dictionary/catalog.h"
#include "database/dictionary/records.h"
#include "database/sources/host_description.h"
#include "platform/base/enum_size.h"

namespace vr {
namespace {

constexpr struct {
  // `id` and `name` are the columns of `rows` that hold an entry's id and name.
  DictFile members, rows;
  const char *id, *name;
} kViewFiles[] = {
    // By DictView::FileKind: where a view's queries or graphics are listed (`members`) and described
    // (`rows`).
    {DictFile::ViewQueries, DictFile::Queries, "DQueryID", "QueryName"},
    {DictFile::ViewGraphics, DictFile::Graphics, "DGraphicID", "GraphName"},
};
// Catches a new kind that has no entry here, but not entries in the wrong order.
static_assert(std::size(kViewFiles) == enumSize<DictView::FileKind>());

// Visits the rows of the table `rows` whose ids the table `members` lists for the view.
template <class Visit>
ErrorCode forEachMember(DictStoredCatalog& catalog, uint32_t viewId, DictFile members, DictFile rows,
                        size_t count, Visit visit) {
  // A view without members does not touch the tables, so they need not even exist.
  if (count == 0) return 0;
  // The ids are collected and checked before any row is visited. A list of 4, 7 and 4 has only 2
  // different ids among 3 and fails the load.
  std::vector<uint32_t> ids;
  if (auto e = readMemberIds(catalog.GetTableFile(members), viewId, count, ids)) return e;
  // With a few rows, a forged dictionary could show a long table thousands of times.
  if (std::unordered_set(ids.begin(), ids.end()).size() < ids.size())
    return QMSetError(error::dictionaryIntegrityError);
  DictTableFile& file = catalog.GetTableFile(rows);
  for (const uint32_t id : ids) {
    // An id whose row is missing fails the whole load, and so does the first error of a visit.
    // Rows visited before that are not taken back.
    if (!file.Seek(id)) return QMSetError(error::dictionaryIntegrityError);
    if (auto e = visit(DictRow(rows, file.GetRecord()))) return e;
  }
  return 0;
}

}  // namespace

void DictView::SetName(std::string_view name) {
  name_ = name;
  catalog_.MarkModified();
}

void DictView::SetHelpText(std::string_view text) {
  helpText_ = text;
  catalog_.MarkModified();
}

void DictView::SetFieldMode(uint16_t mode) {
  // Setting the same mode again does nothing, so fields that were marked one by one in the
  // meantime keep their marks.
  if (mode == fieldMode_) return;
  fieldMode_ = mode;
  for (const auto& table : tables_) table->SetFieldMode(mode);
  // The way between two tables may lead through one of which no field is shown.
  for (const auto& link : links_) link->SetFieldMode(mode);
}

void DictView::ForgetSource(const DBTableSource& source) {
  // A link goes if either of its ends is the source.
  std::erase_if(links_, [&](const auto& link) {
    return link->GetFromPhysicalTable() == &source || link->GetToPhysicalTable() == &source;
  });
  for (const auto& table : tables_) {
    // The fields must be loaded to be looked through. A table that cannot be opened is passed
    // over.
    if (!table->Open()) continue;
    // Backwards, because a removal moves the later fields down: when position 3 goes, the old 4
    // takes its place and has been looked at already. The test before the decrement also ends the
    // loop for a table without fields, where an unsigned index could not go below 0. The table
    // itself stays, even when no field is left.
    for (size_t i = table->GetFieldCount(); i-- > 0;)
      if (const DBTableField* field = table->GetField(i).GetPhysicalField();
          field && &field->GetOwner() == &source)
        table->RemoveField(table->GetField(i));
    table->Close();
  }
}

ErrorCode DictView::CompileFormulas() const {
  for (const auto& table : tables_)
    if (auto e = table->CompileFormulas()) return e;
  return 0;
}

// ---- Tables and links

DictStoredTable& DictView::AddTable(std::unique_ptr<DictStoredTable> table) {
  return InsertTable(std::move(table), tables_.size());
}

DictStoredTable& DictView::InsertTable(std::unique_ptr<DictStoredTable> table, size_t position) {
  // The table may come from another view, so it is told where it belongs now.
  table->SetView(&AsDocument());
  catalog_.MarkModified();
  // A position past the end appends, which is how AddTable works.
  return **tables_.insert(tables_.begin() + std::min(position, tables_.size()), std::move(table));
}

// The caller becomes the owner. Null means that the table is not in this view, and then nothing is
// changed. Links that name the table are not touched here.
std::unique_ptr<DictStoredTable> DictView::RemoveTable(DictTable& table) {
  const auto found = std::ranges::find_if(tables_, [&](const auto& own) { return own.get() == &table; });
  if (found == tables_.end()) return nullptr;
  std::unique_ptr<DictStoredTable> removed = std::move(*found);
  tables_.erase(found);
  catalog_.MarkModified();
  return removed;
}

// Upper and lower case count as different. If two tables share a name, the first in the list is
// found.
DictStoredTable* DictView::FindTableByName(std::string_view name) const {
  const auto found =
      std::ranges::find_if(tables_, [&](const auto& table) { return table->GetName() == name; });
  return found == tables_.end() ? nullptr : found->get();
}

DictStoredTable* DictView::FindTableById(uint32_t id) const {
  const auto found = std::ranges::find_if(tables_, [&](const auto& table) { return table->GetID() == id; });
  return found == tables_.end() ? nullptr : found->get();
}

DictStoredLink& DictView::InsertLink(std::unique_ptr<DictStoredLink> link, size_t position) {
  link->SetView(AsDocument());
  catalog_.MarkModified();
  return **links_.insert(links_.begin() + std::min(position, links_.size()), std::move(link));
}

std::unique_ptr<DictStoredLink> DictView::TakeLink(size_t position) {
  // `at` throws for a position that does not exist, before the list is changed.
  std::unique_ptr<DictStoredLink> link = std::move(links_.at(position));
  links_.erase(links_.begin() + position);
  catalog_.MarkModified();
  return link;
}

// The direction matters, and a link of this view counts itself. With two links from A to B and one
// from B to A, a link from A to B gives 2.
size_t DictView::CountSameLinks(const DictLink& link) const {
  return std::ranges::count_if(links_, [&](const auto& other) {
    return other.get() == &link ||
           (other->GetFromTable() == link.GetFromTable() && other->GetToTable() == link.GetToTable());
  });
}

// With links A to B, A to B and A to C, the first gives 3 if those to the same table count, and
// otherwise 1, for A to C.
size_t DictView::CountLinksFrom(const DictLink& link, ToSameTable sameTable) const {
  return std::ranges::count_if(links_, [&](const auto& other) {
    return other->GetFromTable() == link.GetFromTable() &&
           (sameTable == ToSameTable::Count || other->GetToTable() != link.GetToTable());
  });
}

// The links go first, since they refer to tables. A table's dependents are told before it ends, for they may
// ask it who it is.
void DictView::clearLists() {
  links_.clear();
  // All are told before the first one ends, so a dependent can still look at the other tables as
  // well.
  for (const auto& table : tables_) table->NotifyDependents(HintDeleted);
  tables_.clear();
}

// ---- Stored queries and graphics

const DictStoredFile* DictView::FindFile(FileKind kind, std::string_view name) const {
  // The answer points into the list, so it holds only until the list is next changed.
  const auto found = std::ranges::find(files_[kind], name, &DictStoredFile::name);
  return found == files_[kind].end() ? nullptr : &*found;
}

void DictView::InsertFile(FileKind kind, DictStoredFile file, size_t position) {
  // A file without an id gets a new one, while one that comes with its id keeps it.
  if (file.id == 0) file.id = catalog_.NextId();
  files_[kind].insert(files_[kind].begin() + std::min(position, files_[kind].size()), std::move(file));
  catalog_.MarkModified();
}

void DictView::RemoveFile(FileKind kind, size_t position) {
  // The position must be that of an existing entry, as it is not checked here.
  files_[kind].erase(files_[kind].begin() + position);
  catalog_.MarkModified();
}

void DictView::RenameFile(FileKind kind, size_t position, std::string_view name, std::string_view helpText) {
  // The check of the position comes with the first assignment, so a wrong one throws before
  // anything is changed.
  files_[kind].at(position).name = name;
  files_[kind].at(position).helpText = helpText;
  catalog_.MarkModified();
}

void DictView::MoveFile(FileKind kind, size_t position, const DBFileLocation& location) {
  files_[kind].at(position).location = location;
}

void DictView::UpdateRelativeLocations(std::string_view baseFolder) {
  for (auto& files : files_)
    for (DictStoredFile& file : files) file.location.ComputeRelativeFolder(baseFolder);
}

// ---- Records

std::vector<DictStoredTable*> DictView::tablesToSave() const {
  std::vector<DictStoredTable*> tables;
  // The order of the view is kept. Where only used tables are saved, a mark on the physical
  // table's fields is enough as well.
  for (const auto& table : tables_)
    if (!catalog_.saveUsedOnly || table->IsMarked()) tables.push_back(table.get());
  return tables;
}

// A link is judged by its own mark, not by those of its tables.
std::vector<DictStoredLink*> DictView::linksToSave() const {
  std::vector<DictStoredLink*> links;
  for (const auto& link : links_)
    if (!catalog_.saveUsedOnly || link->IsMarked()) links.push_back(link.get());
  return links;
}

void DictView::transferHead(RecordRun& run, uint16_t& tableCount, uint16_t& linkCount) {
  // These three hold their places in the record. They are written as 0, and what is read into them
  // is dropped, since a stream carries only the tables and links of a view.
  uint16_t screens = 0, queries = 0, graphics = 0;
  transferWithId(run, AsDocument(), 0x5020, tableCount, screens, queries, graphics, linkCount);
  run.Text(dict_record::ViewName, name_);
  run.Text(dict_record::ViewHelp, helpText_);
}

ErrorCode DictView::SaveToStream(QMTLVFile& file, bool) {
  // Both lists are settled first, because the head must state exactly how many records follow.
  const auto tables = tablesToSave();
  const auto links = linksToSave();
  // Checked for the longer list before anything is written, as each count has to fit into 16 bits.
  if (std::max(tables.size(), links.size()) > UINT16_MAX) return QMSetError(error::notSupported);
  uint16_t tableCount = uint16_t(tables.size()), linkCount = uint16_t(links.size());
  RecordRun run(file, RecordRun::Write);
  transferHead(run, tableCount, linkCount);
  if (auto e = run.Result()) return e;
  // LoadFromStream reads in this same order, so the two must change together.
  for (DictStoredTable* table : tables)
    if (auto e = table->SaveToStream(file)) return e;
  for (DictStoredLink* link : links)
    if (auto e = link->SaveToStream(file)) return e;
  return 0;
}

ErrorCode DictView::LoadFromStream(QMTLVFile& file, bool&) {
  uint16_t tableCount = 0, linkCount = 0;
  RecordRun run(file, RecordRun::Read);
  transferHead(run, tableCount, linkCount);
  // The counts are used only after the head has been read without error.
  if (auto e = run.Result()) return e;
  if (auto e = loadTables(file, tableCount)) return e;
  if (auto e = loadLinks(file, linkCount)) return e;
  return skipExtensions(file, kViewExtensions, catalog_.GetVersion());
}

// What is loaded is made with the id 1, in whose place its stored id comes; 0 would use up an id of the
// catalog.
ErrorCode DictView::loadTables(QMTLVFile& file, size_t count) {
  for (; count > 0; --count) {
    auto table = std::make_unique<DictStoredTable>(catalog_, &AsDocument(), "", "", 1);
    // The table joins the view only after its load, so one that failed is not left in the list.
    if (auto e = table->LoadFromStream(file)) return e;
    tables_.push_back(std::move(table));
  }
  return 0;
}

ErrorCode DictView::loadLinks(QMTLVFile& file, size_t count) {
  for (; count > 0; --count) {
    auto link = std::make_unique<DictStoredLink>(catalog_, AsDocument(), DictLinkDescription(), 1);
    bool isResolved = false;
    if (auto e = link->LoadFromStream(file, isResolved)) return e;
    // A link that could not be resolved is still read to its end, so that the next record starts
    // in the right place, and is then dropped. Of 5 links with one unresolved, the view gets 4.
    if (isResolved) links_.push_back(std::move(link));
  }
  return 0;
}

// ---- The catalog's files

ErrorCode DictView::LoadFromCatalog(DictRow row) {
  const uint32_t id = row.Number("ViewID");
  const size_t tableCount = row.Number("NTables"), linkCount = row.Number("NLinks");
  // In the order of FileKind, by which the loop below picks its count.
  const size_t fileCounts[] = {row.Number("NQueries"), row.Number("NGraphics")};
  AsDocument().SetID(id);
  name_ = row.Text("ViewName");
  helpText_ = row.Text("HelpText");
  // Asked once for all the columns above, and before their counts are used to read anything.
  if (auto e = row.Result()) return e;

  const auto loadTable = [&](DictRow found) {
    // Put into the list before its row is read, so a table whose load failed stays there when the
    // error is returned.
    auto& table = tables_.emplace_back(std::make_unique<DictStoredTable>(catalog_, &AsDocument(), "", "", 1));
    return table->LoadFromCatalog(found);
  };
  if (auto e = forEachMember(catalog_, id, DictFile::ViewTables, DictFile::DictTables, tableCount, loadTable))
    return e;

  for (const FileKind kind : {Query, Graphic}) {
    const auto& stored = kViewFiles[kind];
    // Serves both kinds. Their rows differ only in the columns for id and name, which come from
    // kViewFiles.
    const auto loadFile = [&](DictRow found) {
      files_[kind].push_back({found.Number(stored.id),
                              found.Text(stored.name),
                              found.Text("HelpText"),
                              {found.Text("LocName"), found.Text("RelLoc"), found.Text("AbsLoc")}});
      return found.Result();
    };
    if (auto e = forEachMember(catalog_, id, stored.members, stored.rows, fileCounts[kind], loadFile))
      return e;
  }

  // Last, when the view's tables are in place for the links to refer to.
  return forEachMember(catalog_, id, DictFile::ViewLinks, DictFile::Links, linkCount, [&](DictRow found) {
    auto& link = links_.emplace_back(
        std::make_unique<DictStoredLink>(catalog_, AsDocument(), DictLinkDescription(), 1));
    return link->LoadFromCatalog(found);
  });
}

// ---- A description

ErrorCode DictView::LoadFromHost(const DictHostObject& description, HostKind kind) {
  HostProperties host(description);
  for (const auto& item : host.Items("tables")) {
    // Made without an id, so the table takes the catalog's next one. The loads above pass 1
    // because they have a stored id to put in its place.
    auto& table = tables_.emplace_back(std::make_unique<DictStoredTable>(catalog_, &AsDocument()));
    // The table keeps its item and reads the fields from it when first opened.
    if (auto e = table->LoadFromHost(item, kind == HostKind::View)) return e;
  }
  if (kind == HostKind::View)
    for (const auto& item : host.Items("graphics")) {
      HostProperties graphic(*item);
      // Graphics get new ids as well, and their location is worked out from the one path given.
      files_[Graphic].push_back({catalog_.NextId(), graphic.Text("name"), graphic.Text("description"),
                                 DBFileLocation::FromPath(graphic.Text("path"))});
      if (auto e = graphic.Result()) return e;
    }
  for (const auto& item : host.Items("links")) {
    auto& link = links_.emplace_back(std::make_unique<DictStoredLink>(catalog_, AsDocument()));
    if (auto e = link->LoadFromHost(item)) return e;
  }
  // Reports what went wrong with the lists themselves. Errors within an item have already ended
  // the load above.
  return host.Result();
}

}  // namespace vr
