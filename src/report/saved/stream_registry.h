// The streams of saved data that the data sources of one formatted report share. In one save all who ask for
// a name get the same new id, and write one behind the other. A stream goes with its last use.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "framework/base/ref.h"
#include "framework/files/file.h"

namespace vr {

class RDReportDocument;

// Make it with makeRef. Also called DSStreamTable.
class NamedStreamRegistry : public QMObject, public RefCounted {
 public:
  enum class Mode { Read, Create };
  enum class Destroy {
    No,
    WhenSafe,  // a host's storage may have no transaction: there it waits for the next save
    Now
  };

  explicit NamedStreamRegistry(RDReportDocument&);
  ~NamedStreamRegistry() override;
  RDReportDocument& GetDocument() const { return document_; }

  // Opens a stream of the storage, by default the document's. Answers null if it cannot be had. The stream is
  // good until the next call for the same id, or CloseAll; it stands where its last user left it.
  QMOleStreamFile* Open(uint32_t id, std::string_view name, Mode, IStorage* = nullptr);
  void AddUse(uint32_t id, std::string_view name);
  uint32_t GetUseCount(uint32_t id, std::string_view name) const;
  // The id under which the stream is written next. With `shared`, a name has one id for all keys, until
  // CloseAll.
  uint32_t GetStreamId(uint32_t key, std::string_view name, bool shared);
  // Gives up one use. Answers error::notSupported for an unknown stream.
  ErrorCode Close(uint32_t id, std::string_view name, Destroy);
  // Gives up one use of a stream that is not wanted any more. A report that is closing keeps its streams and
  // the id.
  void ReleaseStream(uint32_t& id, std::string_view name);
  ErrorCode CloseAll();  // The counts of uses stay.

 private:
  struct Entry;
  Entry* Find(uint32_t key, std::string_view name) const;
  Entry& FindOrAdd(uint32_t key, std::string_view name);

  RDReportDocument& document_;
  std::vector<std::unique_ptr<Entry>> entries_;
  std::vector<std::pair<uint32_t, std::string>> toDestroy_;
};

}  // namespace vr
