// The two outside libraries that keep the tables of dictionaries.
#pragma once
#include "database/dictionary/files/xbase_access_api.h"
#include "framework/app/library.h"

namespace vr {

// Tables of current dictionaries.
class XbaseAccessLibrary final : public QMDLLModule {
 public:
  // What an entry answers when the library, or the entry itself, is missing.
  static constexpr int32_t kNotLoaded = 4094, kNoEntry = 4093;

  static std::shared_ptr<XbaseAccessLibrary> Get();  // The process has one.

  explicit XbaseAccessLibrary(std::string fileName = "X2IXBSE.DLL");
  ~XbaseAccessLibrary() override;

  // Shows the library's message for an error or a warning, and answers whether the work may go on: after 0
  // and after a warning.
  bool ReportResult(int32_t result);

  template <class Signature>
  using Entry = LibraryEntry<Signature>;
  Entry<xbase_access_entry::XDBInitXbase> init{*this, "XDBInitXbase", kNotLoaded, kNoEntry};
  Entry<xbase_access_entry::XDBTermXbase> terminate{*this, "XDBTermXbase", kNotLoaded, kNoEntry};
  Entry<xbase_access_entry::XDBGetMsgFromResource> getMessage{*this, "XDBGetMsgFromResource", kNotLoaded,
                                                              kNoEntry};
  Entry<xbase_access_entry::XDBCloseDataFile> closeData{*this, "XDBCloseDataFile", kNotLoaded, kNoEntry};
  Entry<xbase_access_entry::XDBFetchPersistentMemoField> fetchMemo{*this, "XDBFetchPersistentMemoField",
                                                                   kNotLoaded, kNoEntry};
  Entry<xbase_access_entry::XDBCreateTableNIndex> create{*this, "XDBCreateTableNIndex", kNotLoaded, kNoEntry};
  Entry<xbase_access_entry::XDBOpenForWriteAndRead> open{*this, "XDBOpenForWriteAndRead", kNotLoaded,
                                                         kNoEntry};
  Entry<xbase_access_entry::XDBInsertRecordAndTagsForCDW> insert{*this, "XDBInsertRecordAndTagsForCDW",
                                                                 kNotLoaded, kNoEntry};
  Entry<xbase_access_entry::XDBPutFieldData> putField{*this, "XDBPutFieldData", kNotLoaded, kNoEntry};
  Entry<xbase_access_entry::XDBReadOrSearchRecordByKey> read{*this, "XDBReadOrSearchRecordByKey", kNotLoaded,
                                                             kNoEntry};
  Entry<xbase_access_entry::XDBOpenTag> openTag{*this, "XDBOpenTag", kNotLoaded, kNoEntry};
  Entry<xbase_access_entry::XDBCloseTag> closeTag{*this, "XDBCloseTag", kNotLoaded, kNoEntry};

 protected:
  ErrorCode BindEntries() override;  // Starts the library.
  ErrorCode UnbindEntries() override;

 private:
  std::string messageOf(int32_t result);
};

// Tables of older dictionaries, as fixed records with keys.
class BtrieveLibrary final : public QMDLLModule {
 public:
  // What an entry answers when the library, or the entry itself, is missing.
  static constexpr int16_t kNotLoaded = 4095, kNoEntry = 4094;
  static constexpr size_t kPositionBlockSize = 128;

  static std::shared_ptr<BtrieveLibrary> Get();  // The process has one.

  BtrieveLibrary();
  ~BtrieveLibrary() override;

  // Shows the text of a failing status; for a library that is not there, which one that is.
  void ReportStatus(int16_t status);

  LibraryEntry<int16_t(const char* options)> init{*this, "WBTRVINIT", kNotLoaded, kNoEntry};
  LibraryEntry<int16_t()> stop{*this, "WBTRVSTOP", kNotLoaded, kNoEntry};
  // Also: BtrieveCall.
  LibraryEntry<int16_t(uint16_t operation, void* positionBlock, void* data, uint16_t* dataLength, void* key,
                       uint8_t keyLength, int8_t keyNumber)>
      call{*this, "BTRCALL", kNotLoaded, kNoEntry};

 protected:
  ErrorCode BindEntries() override;
  ErrorCode UnbindEntries() override;
};

// Unloads the libraries of tables, when the engine shuts down.
void UnloadLibraries();

}  // namespace vr
