# make test | demo | bench | fuzz | format. See README.md and CONTRIBUTING.md.
SANITIZE ?= 0
FUZZ_SECONDS ?= 20
ifeq ($(SANITIZE),1)
  BUILD := build/sanitize
  FLAGS := -DVR_SANITIZE=ON
else
  BUILD := build/dev
endif
export CCACHE_BASEDIR := $(CURDIR)
export CCACHE_NOHASHDIR := 1
export CCACHE_SLOPPINESS := pch_defines,time_macros,include_file_mtime,include_file_ctime

.PHONY: test demo bench fuzz format check build

test:
	@tools/packages build test
	@cmake -S . -B $(BUILD) -G Ninja $(FLAGS) >/dev/null
	@cmake --build $(BUILD)
	@ctest --test-dir $(BUILD) --output-on-failure -j $$(nproc)

# One test program, for work on one folder: make check T=platform_storage [CASE="*commit*"]
check:
	@[ -f $(BUILD)/build.ninja ] || cmake -S . -B $(BUILD) -G Ninja $(FLAGS) >/dev/null
	@cmake --build $(BUILD) --target $(T)_test
	@$(BUILD)/bin/$(T)_test $(if $(CASE),-tc="$(CASE)")

build:
	@tools/packages build test
	@cmake -S . -B $(BUILD) -G Ninja $(FLAGS) >/dev/null
	@cmake --build $(BUILD)

demo:
	@tools/packages build
	@cmake -S . -B build/dev -G Ninja >/dev/null
	@cmake --build build/dev --target demo
	@build/dev/bin/demo build/demo

bench:
	@tools/packages build
	@cmake -S . -B build/release -G Ninja -DVR_RELEASE=ON >/dev/null
	@cmake --build build/release --target benches
	@for b in build/release/bin/bench_*; do $$b || exit 1; done

fuzz:
	@tools/packages build fuzz
	@CXX=clang++ cmake -S . -B build/fuzz -G Ninja -DVR_FUZZ=ON >/dev/null
	@cmake --build build/fuzz --target fuzzers
	@tools/fuzz build/fuzz/bin $(FUZZ_SECONDS)

format:
	@git ls-files '*.cpp' '*.h' | xargs clang-format -i
