#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <set>
#include <string>

#include "qBBase/Util/ResourceManager.h"

/// A picture that is missing draws nothing, and nobody would notice. So every name that the code and the
/// layout mention is looked for, pictures at both scales; "%1" stands for anything.
///
/// The skinned widgets put the names of their pictures together: some picture must begin as they do.
TEST(ResourceNames, AllExist) {
  ResourceManager::Instance().Load(TARVO_BUILD_DIR "/Tarvo.bundle");
  std::set<std::string> resources;
  for (const auto& entry : ResourceManager::Instance().GetDirectory()) resources.insert(entry.name.CStr());
  const auto exists = [&](const std::string& name) {
    const size_t blank = name.find("%1");
    if (blank == name.npos) return resources.contains(name);
    return std::ranges::any_of(resources, [&](const std::string& resource) {
      return resource.starts_with(name.substr(0, blank)) && resource.ends_with(name.substr(blank + 2));
    });
  };

  const std::regex pattern(R"re("(UI/(?:png|Layout)/[\w%.]+\.\w+)")re");
  const std::regex skinPattern(R"re("(png/[\w%/. ]+)")re");
  std::set<std::string> names, skinNames;
  for (const char* folder : {"plugin", "Canvas", "resources/UI/Layout"}) {
    const std::filesystem::path root = std::filesystem::path(TARVO_SOURCE_DIR) / folder;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
      std::ifstream file(entry.path());
      for (std::string line; std::getline(file, line);) {
        std::smatch match;
        if (line.find("//") != line.npos) continue;
        if (std::regex_search(line, match, pattern)) names.insert(match[1]);
        const std::sregex_iterator end;
        for (std::sregex_iterator skin(line.begin(), line.end(), skinPattern); skin != end; ++skin)
          skinNames.insert((*skin)[1]);
      }
    }
  }
  EXPECT_GT(names.size(), 20u);
  for (std::string name : names) {
    EXPECT_TRUE(exists(name)) << name;
    if (!name.ends_with(".png")) continue;
    name.insert(name.size() - 4, "@2x");
    EXPECT_TRUE(exists(name)) << name;
  }
  EXPECT_GT(skinNames.size(), 20u);
  for (const std::string& name : skinNames) {
    const bool isWhole = name.ends_with(".png") && name.find('%') == name.npos;
    const std::string start = name.substr(0, name.find('%'));
    EXPECT_TRUE(
        isWhole ? resources.contains(name)
                : std::ranges::any_of(
                      resources, [&](const std::string& resource) { return resource.starts_with(start); }))
        << name;
  }
  for (std::string name : resources) {
    if (!name.ends_with(".png") || name.find("@2x") != name.npos) continue;
    name.insert(name.size() - 4, "@2x");
    EXPECT_TRUE(resources.contains(name)) << name;
  }
}
