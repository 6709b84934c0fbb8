#include "engine/runtime/buffered_file.h"

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "engine/runtime/heaps.h"

// Big-endian words of a file in the system's cache, against one plain read and a swap in memory.
namespace {

constexpr size_t kWords = 25'000'000;
constexpr size_t kBytes = kWords * sizeof(uint32_t);

class ReadWords : public benchmark::Fixture {
 public:
  void SetUp(benchmark::State&) override {
    engine::ResetErrorState();
    engine::InitHeaps(1 << 30);
    std::string bytes(kBytes, 0);
    for (size_t i = 0; i < kBytes; ++i) bytes[i] = char(i % 4 + 1);
    path = std::filesystem::temp_directory_path() / ("pellix-words-" + std::to_string(getpid()));
    std::ofstream(path, std::ios::binary) << bytes;
    words.assign(kWords, 0);
  }
  void TearDown(benchmark::State& state) override {
    engine::FreeAllHeaps();
    std::filesystem::remove(path);
    state.SetBytesProcessed(int64_t(state.iterations() * kBytes));
  }

  template <class Read>
  void Run(benchmark::State& state, Read read) {
    engine::FileSpec* file;
    engine::AnioSpecFromPath(path.c_str(), &file);
    for (auto _ : state) {
      engine::BfioOpenRead(file);
      read(file);
      engine::BfioCloseRead(file);
      benchmark::ClobberMemory();
    }
    if (engine::errors.AbortFlag || words.back() != 0x01020304)
      state.SkipWithError("the words were not read");
  }

  std::string path;
  std::vector<uint32_t> words;
};

BENCHMARK_F(ReadWords, PlainReadAndSwap)(benchmark::State& state) {
  for (auto _ : state) {
    const int file = open(path.c_str(), O_RDONLY);
    if (read(file, words.data(), kBytes) != ssize_t(kBytes)) state.SkipWithError("short read");
    for (uint32_t& word : words) word = __builtin_bswap32(word);
    close(file);
    benchmark::ClobberMemory();
  }
}

BENCHMARK_F(ReadWords, BfioReadNumbers)(benchmark::State& state) {
  Run(state, [this](engine::FileSpec* file) { engine::BfioReadNumbers(file, words.data(), kWords); });
}

BENCHMARK_F(ReadWords, BfioReadLong)(benchmark::State& state) {
  Run(state, [this](engine::FileSpec* file) {
    for (uint32_t& word : words) word = engine::BfioReadLong(file);
  });
}

}  // namespace
