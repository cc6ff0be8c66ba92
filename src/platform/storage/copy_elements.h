#pragma once
#include "platform/storage/opened.h"

namespace vr {

// A storage as it is at one moment, to be copied into any other. The storage itself may change meanwhile.
class Frozen {
 public:
  Frozen(std::shared_ptr<Volume> volume, std::shared_ptr<const Directory> table)
      : volume_(std::move(volume)), table_(std::move(table)) {}
  ~Frozen();
  Frozen(const Frozen&) = delete;
  Frozen& operator=(const Frozen&) = delete;

  // Storages of the same name grow together, streams are replaced.
  HRESULT copyStorage(Directory::Id, IStorage& to);
  HRESULT copyStream(Directory::Id, IStream& to);

 private:
  const std::shared_ptr<Volume> volume_;
  std::shared_ptr<const Directory> table_;
};

}  // namespace vr
