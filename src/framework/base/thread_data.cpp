#include "framework/base/thread_data.h"

#include "platform/system/thread.h"

namespace vr {

QMThreadData::QMThreadData() : threadId(currentThreadId()) {}

QMThreadData::~QMThreadData() {
  while (!order_.empty()) {
    auto last = std::move(order_.back());
    order_.pop_back();
    for (void*& p : locals_)
      if (p == last.get()) p = nullptr;
  }
}

size_t QMThreadData::nextPlace() {
  static std::atomic<size_t> next{0};
  return next++;
}

void* QMThreadData::keep(size_t place, std::shared_ptr<void> value) {
  order_.push_back(std::move(value));
  if (place >= locals_.size()) locals_.resize(place + 1);
  return locals_[place] = order_.back().get();
}

QMThreadData& processData() {
  static auto& data = *new QMThreadData;  // the last objects of the process may still ask for it
  return data;
}

static PerThread<QMThreadData>& threadData() {
  static auto& slot = *new PerThread<QMThreadData>;
  return slot;
}

QMThreadData& QMGetThreadData() {
  if (QMThreadData* data = threadData().get()) return *data;
  threadData().set(std::make_shared<QMThreadData>());
  QMThreadData* data = threadData().get();
  return data ? *data : processData();  // a thread that is nearly gone keeps nothing any more
}

std::shared_ptr<QMThreadData> QMShareThreadData() {
  QMGetThreadData();
  auto data = threadData().set(nullptr);  // Only set() hands out the shared pointer.
  threadData().set(data);
  return data;
}

std::shared_ptr<QMThreadData> SetCurrentThreadData(std::shared_ptr<QMThreadData> data) {
  return threadData().set(std::move(data));
}

}  // namespace vr
