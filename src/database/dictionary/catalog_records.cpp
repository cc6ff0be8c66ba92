// A catalog as a stream of records (dictionary/records.h).
#include "database/dictionary/catalog.h"
#include "database/dictionary/records.h"

namespace vr {
namespace {

// records.h lists the tags. A query with the record kUnreadable is refused.
constexpr uint16_t kStoredMark = 0x5042, kCatalogHead = 0x5000, kCatalogName = 0x5001, kCatalogHelp = 0x5002,
                   kView = 0x5020, kRequiresColumns = 0x5043, kKeepsUnlinked = 0x5044, kUnreadable = 0x402C;
// Records of extensions stand between the views and what a query adds.
constexpr ExtensionRecords kCatalogExtensions{0x401E, 2}, kQueryExtensions{0x402A};

// A missing record leaves the number as it is.
ErrorCode readOptionalNumber(QMTLVFile& file, uint16_t tag, uint16_t& number) {
  uint16_t next = 0;
  if (auto e = peekTag(file, next)) return e;
  if (next != tag) return 0;
  RecordRun run(file, RecordRun::Read);
  run.Numbers(tag, number);
  return run.Result();
}

}  // namespace

void DictStoredCatalog::transferHead(RecordRun& run, DictVersion& version, uint16_t& viewCount) {
  run.Numbers(kCatalogHead, version.major, version.minor, version.letter, contents_->lastId, viewCount);
  run.Text(kCatalogName, contents_->name);
  run.Text(kCatalogHelp, contents_->helpText);
}

ErrorCode DictStoredCatalog::SaveToStream(QMTLVFile& file, bool withData) {
  std::vector<DictView*> written;
  for (const auto& view : contents_->views)
    if (!saveUsedOnly || view->GetFieldMode() != 0) written.push_back(view.get());
  if (written.size() > UINT16_MAX) return QMSetError(error::notSupported);

  DictQueryView* query = FindQuery();
  DictVersion version = GetVersion();
  uint16_t viewCount = uint16_t(written.size());
  RecordRun run(file, RecordRun::Write);
  if (query && query->storedMark != 0) run.Numbers(kStoredMark, query->storedMark);
  transferHead(run, version, viewCount);
  if (auto e = run.Result()) return e;
  if (auto e = GetFieldManager().SaveFormulasAndSources(file)) return e;
  if (auto e = GetMasterView().SaveToStream(file, /*withData=*/false)) return e;
  for (DictView* view : written)
    if (auto e = view->SaveToStream(file, withData)) return e;
  return query ? saveQueryParts(file, *query) : ErrorCode{};
}

ErrorCode DictStoredCatalog::saveQueryParts(QMTLVFile& file, DictQueryView& query) {
  if (auto e = query.SaveColumnDescriptions(file)) return e;
  if (auto e = query.SaveParameterFields(file)) return e;
  RecordRun run(file, RecordRun::Write);
  run.Numbers(kRequiresColumns, query.requiresColumnDescriptions);
  run.Numbers(kKeepsUnlinked, query.keepsUnlinkedTables);
  return run.Result();
}

ErrorCode DictStoredCatalog::LoadFromStream(QMTLVFile& file, const std::string& path, bool followsReference) {
  return replaceContents(path, [&] { return loadFromRecords(file, followsReference); });
}

ErrorCode DictStoredCatalog::loadFromRecords(QMTLVFile& file, bool followsReference) {
  uint16_t mark = 0, viewCount = 0;
  if (auto e = readOptionalNumber(file, kStoredMark, mark)) return e;
  if (mark != 0) return QMSetError(error::dictionaryIntegrityError);

  DictVersion version;
  RecordRun run(file, RecordRun::Read);
  transferHead(run, version, viewCount);
  if (auto e = run.Result()) return e;
  if (auto e = start(version)) return e;
  if (auto e = GetFieldManager().LoadFormulasAndSources(file)) return e;
  if (auto e = GetMasterView().LoadFromStream(file, followsReference)) return e;
  for (; viewCount > 0; --viewCount)
    if (auto e = loadNextView(file, followsReference)) return e;
  if (DictQueryView* query = FindQuery())
    if (auto e = loadQueryParts(file, *query)) return e;
  return compileFormulas();
}

ErrorCode DictStoredCatalog::loadNextView(QMTLVFile& file, bool& followsReference) {
  uint16_t tag = 0;
  std::unique_ptr<DictView> view;
  if (auto e = peekTag(file, tag)) return e;
  // The id 1 only stands in until the stored one is read; 0 would use up an id of the catalog.
  if (tag == kView)
    view = std::make_unique<DictDictionaryView>(*this, 1);
  else if (tag != DictQueryView::kTag)
    return QMSetError(error::invalidTlvRecord);
  else if (auto e = DictQueryView::Create(*this, view))
    return e;
  if (auto e = view->LoadFromStream(file, followsReference)) return e;
  contents_->views.push_back(std::move(view));
  return 0;
}

ErrorCode DictStoredCatalog::loadQueryParts(QMTLVFile& file, DictQueryView& query) {
  uint16_t count = 0, next = 0;
  if (auto e = skipExtensions(file, kCatalogExtensions)) return e;
  if (auto e = skipExtensions(file, kQueryExtensions, &count)) return e;
  if (auto e = peekTag(file, next)) return e;
  // The extensions of a query over a dictionary cannot be passed over.
  if (next == kUnreadable || (count != 0 && query.IsBasedOnDictionary()))
    return QMSetError(error::dictionaryIntegrityError);
  // Without their descriptions, the columns come from the next run.
  static_cast<void>(query.LoadColumnDescriptions(file));
  if (auto e = query.LoadParameterFields(file)) return e;
  if (auto e = readOptionalNumber(file, kRequiresColumns, query.requiresColumnDescriptions)) return e;
  return readOptionalNumber(file, kKeepsUnlinked, query.keepsUnlinkedTables);
}

// A formula may name fields of tables that come behind its own.
ErrorCode DictStoredCatalog::compileFormulas() {
  if (auto e = GetMasterView().CompileFormulas()) return e;
  for (const auto& view : contents_->views)
    if (auto e = view->CompileFormulas()) return e;
  return 0;
}

}  // namespace vr
