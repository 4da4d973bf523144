/*
 * Checks parameters that load their value from a key of a config store and write it back, either
 * at once or only on saving and destruction. The tests compare the value in the parameter with the
 * one in the store, and also run without a store.
 */
#include "Controller/ParamConfigFile.h"

#include <gtest/gtest.h>

namespace {

using Controller::BoolParamConfigFile;
using Controller::FloatParamConfigFile;

class ParamConfigFileTest : public testing::Test {
 protected:
  Util::ConfigFile m_store{"test.tarvo.params"};
};

TEST_F(ParamConfigFileTest, BoolIsRememberedWhenItGoes) {
  m_store.Remove("Tools/Grid");
  {
    BoolParamConfigFile grid(true, &m_store, "Tools/Grid", false);
    EXPECT_TRUE(grid.GetValue());
    grid.SetValue(false);
    EXPECT_TRUE(m_store.GetBool("Tools/Grid", true)) << "not before it is destroyed";
    grid.Save();
    EXPECT_FALSE(m_store.GetBool("Tools/Grid", true));
    // Write stores the given value but leaves the parameter's own alone, so the store holds true
    // until the destructor puts false back. The next parameter then reads false despite its
    // default of true.
    grid.Write(true);
    EXPECT_TRUE(m_store.GetBool("Tools/Grid", false));
    EXPECT_FALSE(grid.GetValue());
  }
  BoolParamConfigFile grid(true, &m_store, "Tools/Grid", true);
  EXPECT_FALSE(grid.GetValue());
  grid.SetValue(true);
  EXPECT_TRUE(m_store.GetBool("Tools/Grid", false)) << "at once";
  m_store.SetBool("Tools/Grid", false);
  grid.Reload();
  EXPECT_FALSE(grid.GetValue());
}

TEST_F(ParamConfigFileTest, FloatIsClampedToItsRange) {
  m_store.SetFloat("Tools/Zoom", 10);
  {
    FloatParamConfigFile zoom(&m_store, "Tools/Zoom", 1, {1, 4});
    EXPECT_EQ(zoom.GetValue(), 4);
    zoom.SetValue(2.5f);
  }
  EXPECT_EQ(m_store.GetFloat("Tools/Zoom", 0), 2.5f);
}

TEST_F(ParamConfigFileTest, WorksWithoutAStore) {
  BoolParamConfigFile grid(true, nullptr, "Tools/Grid", true);
  grid.SetValue(false);
  grid.Save();
  EXPECT_FALSE(grid.GetValue());
  FloatParamConfigFile zoom(nullptr, "Tools/Zoom", 1, {1, 4});
  zoom.Reload();
  EXPECT_EQ(zoom.GetValue(), 1);
}

}  // namespace
