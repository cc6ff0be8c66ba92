// One record on its way through a report: its bytes, where it stands among the groups, and the values that
// were asked of it. Make it with makeRef, or as a member that outlives all references to it.
#pragma once
#include <functional>
#include <memory>

#include "framework/base/pool.h"
#include "report/saved/record_layout.h"
#include "values/data_value.h"

namespace vr {

class DataSourceUse;
class DataStore;
class DSDataSourceBase;
class RecordCopy;
class SharedValueArray;

// The value of a memo or blob field. One that was saved is read when it is first wanted.
class DSMemoValueBuffer {
 public:
  // Makes a null value.
  explicit DSMemoValueBuffer(FieldType type = FieldType::PersistentMemo) : type(type) {}
  DSMemoValueBuffer(FieldType, std::shared_ptr<DataStore>, uint64_t position, uint32_t length);

  // The length includes the closing 0.
  void SetText(std::string_view text) { set(ValueBytes::OfText(text)); }
  void SetBlock(std::string_view bytes) { set({bytes.data(), bytes.size()}); }
  ErrorCode Load();
  void Free();  // Frees the bytes if they can be loaded again.
  uint32_t GetLength() const { return length_; }
  // The value must be loaded before its block or text is asked for.
  std::string_view GetBlock() const { return {static_cast<const char*>(bytes_.data()), bytes_.size()}; }
  std::string_view GetText() const { return GetBlock().substr(0, GetBlock().find('\0')); }

  FieldType type;
  // The value equals that of the record saved before this one, and needs no bytes.
  bool sameAsPrevious = false;

 private:
  void set(ValueBytes);

  ValueBytes bytes_;
  std::shared_ptr<DataStore> store_;
  uint64_t position_ = 0;
  uint32_t length_ = 0;
};

class DSRecordStore : public QMObject, public RefCounted, public Pooled<DSRecordStore> {
 public:
  static constexpr uint32_t kNoRecord = 0xFFFFFFFF;
  static constexpr uint16_t kNoLevel = ValueDescription::kNoLevel;

  explicit DSRecordStore(DSDataSourceBase* source = nullptr, bool takeUse = false);
  DSRecordStore(const DSRecordStore&) = delete;
  ~DSRecordStore() override;
  void AttachDataSource(DSDataSourceBase*, bool takeUse);
  DSDataSourceBase* GetDataSource() const;

  // ---- The bytes. Whoever changes them calls BeginRecord.
  RecordBytes record, formulas;
  std::vector<DSMemoValueBuffer> memos;  // one for each memo or blob field
  uint32_t GetSequenceNumber() const { return sequenceNumberOf(record); }
  void SetSequenceNumber(uint32_t);  // Writes it at the end of `record`.

  // ---- Where it stands. Setting a level forgets the values of the groups from that level inwards.
  // `storedPosition` is its place in the order of reading. A record with a skip level lies in a group that is
  // discarded; `skipped` says that a reader has jumped over records before it.
  uint32_t number = kNoRecord, storedPosition = 0;
  bool endOfData = false, startsGroup = false, endsGroup = false, skipped = false;
  uint16_t skipLevel = kNoLevel;
  uint16_t GetStartLevel() const { return startLevel_; }
  uint16_t GetEndLevel() const { return endLevel_; }
  void SetStartLevel(uint16_t);
  void SetEndLevel(uint16_t);

  // ---- Values; none for null. Those that lie in the record borrow its bytes.
  virtual ErrorCode GetValue(RDFieldDefinition&, Ref<DSDataValue>&);
  // Stores a value of any type, or null. A text that is too long for its place is cut at a character.
  ErrorCode SetFieldText(RDFieldDefinition&, const void* bytes);
  void SetFieldText(RDFieldDefinition&, const ValueDescription&, const void* bytes);
  void BeginRecord();                          // forgets all values but those of its groups
  void ClearValues();                          // Forgets the values of its groups too.
  void LoadFrom(const DSRecordStore& before);  // takes over the values of the groups that go on
  void Reset();                                // Makes it as new, but keeps its data source and its buffers.
  void SetEndOfData(uint32_t number);  // Makes it no record: it has no bytes, so all its values are null.
  void ForgetValue(uint16_t index);    // it is computed again when it is wanted
  Ref<RecordCopy> SaveCopy() const;    // Copies the computed values that were stored in it.
  void RestoreCopy(const RecordCopy&);

 private:
  struct Cached {
    bool known = false;
    uint16_t level = kNoLevel;
    Ref<DSDataValue> value;
    bool stored = false;  // SetFieldText stored it, so it cannot be computed again.
  };
  ErrorCode describe(const RDFieldDefinition&, ValueDescription&) const;
  Ref<DSDataValue> takeFromRecord(RDFieldDefinition&, const FieldPlace&);
  ErrorCode takeMemo(RDFieldDefinition&, uint16_t index, Ref<DSDataValue>&);
  std::byte* recordWith(const FieldPlace&);
  Cached& cached(uint16_t index);
  void forgetGroupsFrom(uint16_t level);

  DSDataSourceBase* source_ = nullptr;
  // Stands for source_ when a use was taken; it notices when the data source is deleted.
  std::unique_ptr<DataSourceUse> use_;
  uint16_t startLevel_ = 0, endLevel_ = 0;
  std::vector<Cached> values_;
};

// The record that a totaller evaluates with. A field whose provider is not set answers error::notImplemented.
class DSTotallerRecord : public DSRecordStore {
 public:
  using DSRecordStore::DSRecordStore;
  ErrorCode GetValue(RDFieldDefinition&, Ref<DSDataValue>&) override;

  std::shared_ptr<SharedValueArray> runningTotals;
  std::function<ErrorCode(RDFieldDefinition&, Ref<DSDataValue>&)> otherValues;
};

}  // namespace vr
