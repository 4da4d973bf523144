#pragma once

#include <filesystem>
#include <memory>

#include "DSP/Meter/SharedDataMux.h"
#include "tests/Support/TemporaryFolder.h"

/// The exchange of the tests, loaded afresh from a folder of its own in the place of the real one.
class ExchangeUnderTest {
 public:
  ExchangeUnderTest() {
    namespace fs = std::filesystem;
    const std::string library = folder.write("FakeExchange.so", "");
    fs::copy_file(TARVO_BUILD_DIR "/tests/FakeExchange.so", library, fs::copy_options::overwrite_existing);
    fs::permissions(library, fs::perms(0755));
    Load();
  }
  ~ExchangeUnderTest() {
    registry.reset();
    SharedDataMux::replaceBundle({});
  }

  /// Ends what came from the registry before.
  void Load() {
    SharedDataMux::replaceBundle(folder.path().c_str());
    registry = std::make_unique<SharedDataMux::Registry>(SharedDataMux::kRegistryName, 7);
  }

  std::uint32_t Publish(std::uint32_t channels, std::uint32_t sampleRate) const {
    return *SharedDataMux::RegisterSource(*registry, channels, sampleRate, 0, 0);
  }

  TemporaryFolder folder;
  std::unique_ptr<SharedDataMux::Registry> registry;
};
