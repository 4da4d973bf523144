#include "Canvas/UI/Core/CommandManager.h"

#include <gmock/gmock.h>

#include <memory>
#include <vector>

namespace {

using Command::CommandInvocation;
using Command::CommandManager;
using testing::ElementsAre;

struct Owner : Trackable {};

class CommandManagerTest : public testing::Test {
 protected:
  void answer(Trackable* owner, bool answer) {
    m_manager.connectCommandImpl(m_manager.registerCommand("Post Event", {}), owner,
                                 [this, answer](const CommandInvocation&) {
                                   m_answers.push_back(answer);
                                   return answer;
                                 });
  }

  CommandManager m_manager;
  Owner m_owner;
  std::vector<bool> m_answers;
};

TEST_F(CommandManagerTest, GivesTheLastHandlersAnswer) {
  EXPECT_FALSE(m_manager.performCommand("Post Event", nullptr));
  m_manager.registerCommand("Post Event", {});
  EXPECT_FALSE(m_manager.performCommand("Post Event", nullptr));

  answer(&m_owner, false);
  answer(&m_owner, true);
  EXPECT_TRUE(m_manager.performCommand("Post Event", nullptr));
  auto other = std::make_unique<Owner>();
  answer(other.get(), false);
  EXPECT_FALSE(m_manager.performCommand("Post Event", nullptr));
  EXPECT_THAT(m_answers, ElementsAre(false, true, false, true, false));

  other.reset();
  EXPECT_TRUE(m_manager.performCommand("Post Event", nullptr));
}

TEST_F(CommandManagerTest, HandsTheInvocationOn) {
  struct Numbered : CommandInvocation {
    Numbered() : CommandInvocation("Post Event", nullptr) {}
    int number = 7;
  };
  int number = 0;
  m_manager.connectCommandImpl(m_manager.registerCommand("Post Event", {}), &m_owner,
                               [&](const CommandInvocation& command) {
                                 const auto* numbered = dynamic_cast<const Numbered*>(&command);
                                 if (numbered) number = numbered->number;
                                 return numbered != nullptr;
                               });
  EXPECT_FALSE(m_manager.performCommand("Post Event", nullptr));
  EXPECT_TRUE(m_manager.performCommand(Numbered()));
  EXPECT_EQ(number, 7);
}

TEST_F(CommandManagerTest, KeepsTheFirstRegistration) {
  m_manager.registerCommand("Post Event", {});
  m_manager.registerCommand("Post Event", String("Post"));
  m_manager.registerCommand("Enable", String("Enable it"));
  EXPECT_FALSE(m_manager.getCommandLabel("Post Event"));
  EXPECT_EQ(*m_manager.getCommandLabel("Enable"), "Enable it");
  EXPECT_THAT(m_manager.getCommandIds(), ElementsAre("Enable", "Post Event"));
  EXPECT_THAT(m_manager.getLabelledCommandIds(), ElementsAre("Enable"));
}

TEST_F(CommandManagerTest, TellsWhetherACommandIsEnabledButPerformsItAnyway) {
  answer(&m_owner, true);
  std::vector<bool> states;
  m_manager.commandEnabledChanged("Post Event").connect([&](const bool& enabled) {
    states.push_back(enabled);
  });
  EXPECT_TRUE(m_manager.isCommandEnabled("Post Event"));
  m_manager.setCommandEnabled("Post Event", false);
  EXPECT_FALSE(m_manager.isCommandEnabled("Post Event"));
  EXPECT_THAT(states, ElementsAre(false));
  EXPECT_TRUE(m_manager.performCommand("Post Event", nullptr));

  m_manager.setCommandEnabled("none", true);
  EXPECT_FALSE(m_manager.isCommandEnabled("none"));
  EXPECT_EQ(&m_manager.commandEnabledChanged("none"), &m_manager.commandEnabledChanged("other"));
}

TEST_F(CommandManagerTest, AHandlerMayRemoveItsOwnCommand) {
  m_manager.connectCommandImpl(m_manager.registerCommand("Post Event", {}), &m_owner,
                               [this](const CommandInvocation&) {
                                 m_manager.removeCommand("Post Event");
                                 return false;
                               });
  answer(&m_owner, true);
  EXPECT_TRUE(m_manager.performCommand("Post Event", nullptr));
  EXPECT_FALSE(m_manager.performCommand("Post Event", nullptr));
}

}  // namespace
