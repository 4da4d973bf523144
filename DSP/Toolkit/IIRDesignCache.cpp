#include "DSP/Toolkit/IIRDesignCache.h"

namespace DSP {
namespace {

IIRDesignCache::Designer& findOrMake(std::map<float, IIRDesignCache::Designer>& table, float sampleRate) {
  auto found = table.find(sampleRate);
  if (found == table.end()) found = table.emplace(sampleRate, std::make_shared<IIRDesign>(sampleRate)).first;
  return found->second;
}

}  // namespace

IIRDesignCache::Designer& IIRDesignCache::Get(float sampleRate) {
  return findOrMake(m_primary, sampleRate);
}

IIRDesignCache::Designer& IIRDesignCache::GetSecondary(float sampleRate) {
  return findOrMake(m_secondary, sampleRate);
}

}  // namespace DSP
