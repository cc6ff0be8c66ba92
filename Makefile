# make test | demo | viewer | designer | install | bench | fuzz | format. See README.md and CONTRIBUTING.md.
SANITIZE ?= 0
FUZZ_SECONDS ?= 20
PREFIX ?= /usr/local
ifeq ($(SANITIZE),1)
  BUILD := build/sanitize
  FLAGS := -DVR_SANITIZE=ON
  # The leak checker guesses where a loaded library keeps its thread's data, and now and then breaks down over it.
  export ASAN_OPTIONS := intercept_tls_get_addr=0
else
  BUILD := build/dev
endif
CONFIGURE := cmake -S . -G Ninja
BENCHES := $(or $(B),$(sort $(basename $(notdir $(wildcard bench/*.cpp)))))

.PHONY: test check build demo viewer designer install bench fuzz format

test: build
	@ctest --test-dir $(BUILD) --output-on-failure -j $$(nproc)

# One test program, for work on one folder: make check T=platform_storage [CASE="*commit*"]
check:
	@[ -f $(BUILD)/build.ninja ] || $(CONFIGURE) -B $(BUILD) $(FLAGS) >/dev/null
	@cmake --build $(BUILD) --target $(T)_test
	@$(BUILD)/bin/$(T)_test $(if $(CASE),-tc="$(CASE)")

build:
	@tools/packages build test
	@$(CONFIGURE) -B $(BUILD) $(FLAGS) >/dev/null
	@cmake --build $(BUILD)

demo:
	@tools/packages build
	@$(CONFIGURE) -B $(BUILD) $(FLAGS) >/dev/null
	@cmake --build $(BUILD) --target demo map_demo cube_demo
	@$(BUILD)/bin/demo build/demo
	@$(BUILD)/bin/map_demo build/demo
	@$(BUILD)/bin/cube_demo build/demo

# Shows a report: make viewer [FILE=...]. Without a file, it is that of the demo.
viewer: $(if $(FILE),,demo)
	@tools/packages build
	@$(CONFIGURE) -B $(BUILD) $(FLAGS) >/dev/null
	@cmake --build $(BUILD) --target viewer plugins
	@$(BUILD)/bin/viewer "$(or $(FILE),build/demo/orders.rpt)"

# Designs reports: make designer [FILE=...]. Without a file, it asks what to begin with.
designer:
	@tools/packages build
	@$(CONFIGURE) -B $(BUILD) $(FLAGS) >/dev/null
	@cmake --build $(BUILD) --target designer plugins
	@$(BUILD)/bin/designer $(if $(FILE),"$(FILE)")

# make install [PREFIX=/usr/local] [DESTDIR=FOLDER]
install:
	@tools/packages build
	@$(CONFIGURE) -B build/release -DVR_RELEASE=ON >/dev/null
	@cmake --build build/release --target vrdsgnrt plugins
	@DESTDIR="$(DESTDIR)" cmake --install build/release --prefix "$(PREFIX)"

# All benchmarks, or one: make bench B=totals
bench:
	@tools/packages build bench
	@$(CONFIGURE) -B build/release -DVR_RELEASE=ON >/dev/null
	@cmake --build build/release --target $(addprefix bench_,$(BENCHES))
	@for name in $(BENCHES); do build/release/bin/bench_$$name || exit 1; done

fuzz:
	@tools/packages build fuzz
	@CXX=clang++ $(CONFIGURE) -B build/fuzz -DVR_FUZZ=ON >/dev/null
	@cmake --build build/fuzz --target fuzzers
	@tools/fuzz build/fuzz/bin $(FUZZ_SECONDS)

format:
	@git ls-files '*.cpp' '*.h' | xargs clang-format -i
