/*
 * Holds the current factory table by address, so a table that is set must outlive its use here.
 */
#include "report/sources/analysis.h"

#include <atomic>

namespace vr {
namespace {

std::atomic<const DataSourceFactories*> factories = &kEngineDataSources;

}  // namespace

const DataSourceFactories& setDataSourceFactories(const DataSourceFactories& table) {
  return *factories.exchange(&table);
}

const DataSourceFactories& dataSourceFactories() {
  return *factories;
}

}  // namespace vr
