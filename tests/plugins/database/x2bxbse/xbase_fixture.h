// Reads xBase tables through the driver, as the engine does, and shows records as xbaseRowsOf does.
#pragma once
#include <functional>

#include "database/drivers/file_driver.h"
#include "framework/base/date.h"
#include "framework/base/number_text.h"
#include "framework/options/options_store.h"
#include "support/folder.h"
#include "support/hex.h"
#include "support/xbase_tables.h"

// One open table. Its description and indexes may be changed before a read.
class OpenedXBaseTable {
 public:
  OpenedXBaseTable(vr::PhysDbDriver&, const std::string& path, const std::string& indexPath = "");
  ~OpenedXBaseTable();

  // All records, each ended by a line feed. A failure ends them with its code and text.
  std::string read(const std::vector<vr::RangeDescription>& = {});
  // The records that match a key of the chosen index. Its parts are values in the form of their fields; an
  // empty one is null.
  std::string lookUp(const std::vector<std::string>& parts, bool partial = false);

  vr::TableDescription table;
  vr::TableIndexes indexes;
  vr::DriverHandle handle = 0;  // It stays 0 when the file is not recognised.
  uint32_t skipped = 0;         // By the last read.
  bool limitsRanges = false;    // Whether that one left nothing of its ranges to the engine.
  std::function<void()> onBegin = [] {
  };  // once a read has begun, before its first record
  std::function<void(size_t count)> onRecord = [](size_t) {
  };  // after each, which counts

 private:
  vr::RecordBuffers placeFields();
  vr::ErrorCode appendRecord(std::string& to);

  vr::PhysDbDriver& driver_;
  std::vector<std::byte> values_;
  std::vector<vr::DriverFlag> nulls_;
};

// The code, and what a client is told of it.
std::string xbaseFailureText(vr::ErrorCode);

struct XBaseTest {
  XBaseTest() {
    vr::GetDatabaseOptions().morePrintEngineErrorMessages = false;
    REQUIRE(vr::DBOpenDriver("XQBXBSE.DLL", driver) == 0);
  }
  ~XBaseTest() {
    vr::GetDatabaseOptions() = optionsBefore;
    vr::QMClearError();
  }
  OpenedXBaseTable open(const std::string& indexPath = "") { return {*driver, path, indexPath}; }
  // Writes the bytes over those of a file.
  static void patch(const std::string& file, size_t position, std::string_view bytes) {
    writeFile(file, readFile(file).replace(position, bytes.size(), bytes));
  }

  const vr::DatabaseOptionsGroup optionsBefore = vr::GetDatabaseOptions();
  TestFolder folder;
  const std::string path = folder / "t.dbf";
  std::unique_ptr<vr::PhysDbDriver> driver;
};
