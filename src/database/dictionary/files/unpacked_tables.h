// The tables of an open dictionary: unpacked into a private folder, and read there.
//
//   DictUnpackedTables files(kXbaseTables);
//   if (auto e = files.Unpack(path)) return e;
//   if (auto e = files.Open(DictFileSet::View)) return e;
//   DictUnpackedTable& views = files[DictFile::Views];
//   if (auto e = views.Read(DictSearch::First)) return e;
//   std::string name = views.GetRow().Text("ViewName");
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "database/dictionary/document.h"
#include "database/dictionary/files/row.h"
#include "database/dictionary/files/table_engine.h"
#include "platform/system/private_folder.h"

namespace vr {

// A table with its current row. Also: DictTableFile, which here is the part of it that table sources need.
class DictUnpackedTable final : public DictTableFile {
 public:
  // The base is the path of its files without their code and extension.
  DictUnpackedTable(const DictTableLayout&, const DictTableFormat&, std::string base);
  ~DictUnpackedTable();
  DictUnpackedTable(const DictUnpackedTable&) = delete;

  const DictTableLayout& GetLayout() const { return layout_; }
  std::string GetPath(std::string_view extension) const;  // ".dbf", ".mdx" or ".dbt"

  // Open and Close nest: the last Close closes the files. A failed Open does not count. A table that may be
  // missing opens without its files, and is empty.
  ErrorCode Open(DictAccess = DictAccess::Read);
  ErrorCode Close();

  // Puts an empty table with its index and memo file into the place of what is there. The table must be
  // closed.
  ErrorCode Rebuild();
  // Appends a row. The table must be open for writing. Any tag of the table does (DictTableEngine::Insert).
  ErrorCode Insert(size_t tag, std::string_view row);

  // Makes the row the current one. Answers error::endOfFile when there is none, and another code when the
  // table could not be read. An unknown tag has no rows.
  ErrorCode Read(DictSearch, size_t tag = 0, std::string_view key = {});
  DictRow GetRow() const { return {layout_.file, row_}; }

  // ---- The same by the first tag, as DictTableFile
  bool GetFirst() override;
  bool GetNext() override;
  bool Seek(uint32_t id) override;
  std::string_view GetRecord() const override { return row_; }

 private:
  const DictTableLayout& layout_;
  const std::unique_ptr<DictTableEngine> engine_;
  const std::string base_;
  std::string row_;
  int openCount_ = 0;
  bool isMissing_ = false;
};

class DictUnpackedTables {
 public:
  // Throws CFileException when no folder can be made. The folder goes with this object.
  explicit DictUnpackedTables(const DictTableFormat&);
  ~DictUnpackedTables();
  DictUnpackedTables(const DictUnpackedTables&) = delete;

  const DictTableFormat& GetFormat() const { return format_; }

  // Unpacks a dictionary's file, and makes the tables that it may lack. A file that lacks any other, or is
  // damaged, answers error::dictionaryIntegrityError. Also: UnpackDictionaryFile, HasUnpackedFiles.
  ErrorCode Unpack(const std::string& dictionaryPath);

  // After a failure the tables are as open as they were before. Each success is to be matched by its close.
  ErrorCode Open(DictFileSet);
  void Close(DictFileSet);
  ErrorCode OpenFieldFiles();
  void CloseFieldFiles();

  DictUnpackedTable& operator[](DictFile file) { return *tables_[size_t(file)]; }

 private:
  template <class Condition>
  ErrorCode openWhere(Condition);
  template <class Condition>
  void closeWhere(Condition, size_t before);

  const DictTableFormat& format_;
  const PrivateFolder folder_;
  std::vector<std::unique_ptr<DictUnpackedTable>> tables_;  // By DictFile.
};

}  // namespace vr
