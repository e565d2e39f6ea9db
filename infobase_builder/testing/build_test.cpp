/*
 * Checks how builds are saved and loaded, and how the tools for their steps are listed, copied and
 * removed. The tests change builds through builds_ or directly in the settings. Stored() then
 * loads a separate BuildList and flattens it into one line of text, so the comparisons show what
 * was really saved and not what builds_ holds in memory.
 */
#include "fixture.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/builds/build_run.h"

namespace infobase_builder {
namespace {

class Builds : public ProductionTest {
 protected:
  // Lists the stored builds as the program finds them at its next start.
  static std::string Stored() {
    BuildList builds;
    std::string text = builds.InitBuilds() == 0 ? "" : "none";
    for (const CBuild& build : builds.GetAll()) {
      text += build.name + ":";
      for (const STEPTYPE type : kBuildSteps) {
        if (const CStep* step = build.GetStepByType(type)) text += " " + step->key + step->options;
      }
      text += ";";
    }
    return text;
  }

  const std::string defaults_ =
      "Conversion Build: Convert Create;Final Build: Create Confirm;Initial Build: Create;";
};

TEST_F(Builds, TranslatesNamesOfDefaultBuilds) {
  uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1031, kResourcePattern);
  // The literal is split after \xDF, because the e that follows would otherwise count as another
  // hexadecimal digit.
  EXPECT_EQ(GetDisplayBuildName("Final Build"),
            "Abschlie\xDF"
            "ender Build");
  // The default names must survive the way into German and back. Mine has no translation and must
  // pass through both functions unchanged.
  for (const char* name : {"Initial Build", "Conversion Build", "Final Build", "Mine"})
    EXPECT_EQ(GetStoredBuildName(GetDisplayBuildName(name)), name);
  CAtelierDoc document(builds_);
  EXPECT_EQ(infobase_builder::BuildRun(document.GetProject(), *builds_.GetBuild("Initial Build")).GetName(),
            "Erster Build");
  uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 1033, kResourcePattern);
}

TEST_F(Builds, CreatesSettingsAndToolsAtFirstStart) {
  EXPECT_EQ(Stored(), defaults_);
  std::string settings;
  for (const uikit::KeyValue& value : GetProgramKey().GetSubkey("Settings").GetValues())
    settings += value.name + "=" + value.text + " ";
  EXPECT_EQ(settings, "Brevio4Path= BrowseUsingDefaultPath=0 FileOverwrite=1 ProjectPath=" + folder_ +
                          " ShowBuildCompleteDialog=1 ShowMessages=1 ShowSourcePath=0 ShowWelcomeDialog=1 ");
  const auto keys = [](STEPTYPE type) {
    std::string text;
    for (const Tool& tool : ListStepTools(type)) text += tool.key + " ";
    return text;
  };
  EXPECT_EQ(keys(kValidate),
            "ValToVDB Val31ToVDB ValToVDB::Links Val31ToVDB::Links ValToVDB::MinRpt ValSynToVDB ");
  EXPECT_EQ(keys(kCreate), "Create CreateDropLinks CreateDropLinks::DropLinkText ");
  EXPECT_EQ(keys(kValidateInfobase),
            "ValTavToVDB Val31TavToVDB ValTavToVDB::Links Val31TavToVDB::Links ValTavToVDB::MinRpt "
            "ValTavSynToVDB ");
  // Each of these step types has exactly one tool, whose key and name both equal the name of the
  // type. The size is asserted first, because tools[0] doesn't exist in an empty list.
  for (const STEPTYPE type : {kConvert, kOptimize, kConfirm, kExtract}) {
    const Tools tools = ListStepTools(type);
    ASSERT_EQ(tools.size(), 1u);
    EXPECT_EQ(tools[0].key + tools[0].name, GetStepNameByType(type) + GetStepNameByType(type));
  }
}

TEST_F(Builds, KeepsChangesOfOtherRunningInstances) {
  // Both lists load the same default builds before either of them stores a change, like two
  // instances that run at the same time.
  BuildList other;
  other.InitBuilds();
  const std::string longOptions = "{Options: A=" + std::string(3000, 'x') + "; }";
  CBuild mine = builds_.GetBuild("Final Build")->CopyAsNew(),
         theirs = other.GetBuild("Final Build")->CopyAsNew();
  EXPECT_EQ(mine.name, "New Final Build1");
  mine.GetStepByType(kCreate)->options = longOptions;
  mine.RemoveStep(kConfirm);
  // With this name, the copy replaces the existing Initial Build, which thereby gains the Confirm
  // step.
  theirs.name = "Initial Build";
  ASSERT_TRUE(builds_.Store(mine) && other.Store(theirs));
  // Neither list knows about the other's change, so each Store must leave the other entries in the
  // settings alone. The long options must also come back uncut.
  EXPECT_EQ(Stored(),
            "Conversion Build: Convert Create;Final Build: Create Confirm;New Final Build1: Create" +
                longOptions + ";Initial Build: Create Confirm;");
}

TEST_F(Builds, KeepsStepsWithMissingToolsAndStoresNoPasswords) {
  AddScriptedTools();
  CBuild build = *builds_.GetBuild("Initial Build");
  build.AddStep(Step("F", kConfirm, "{Options: Passphrase=secret; }"));
  builds_.Store(build);
  // The password stays usable in memory, but must not reach the settings.
  EXPECT_THAT(builds_.GetBuild("Initial Build")->GetStepByType(kConfirm)->options, HasSubstr("secret"));
  EXPECT_THAT(Stored(), testing::Not(HasSubstr("secret")));

  // This value keeps the tool F from loading, so the build is now in memory without a usable
  // Confirm step.
  GetToolSession()->tools.GetSubkey("Step\\F").Write("Hidden", "1");
  builds_.InitBuilds();
  EXPECT_THAT(user_.TakeMessages(),
              ElementsAre("Unable to load step 'F'!", "Unable to initialize step 'F'!"));
  // Storing the build in this state must not erase F from the settings. Once the tool can be
  // loaded again, the step is back.
  builds_.Store(*builds_.GetBuild("Initial Build"));
  GetToolSession()->tools.GetSubkey("Step\\F").DeleteValue("Hidden");
  EXPECT_THAT(Stored(), HasSubstr("Initial Build: Create F"));
}

TEST_F(Builds, RestoresDefaultBuildsIfNoneCanBeLoaded) {
  builds_.RemoveBuild("Conversion Build");
  builds_.RemoveBuild("Final Build");
  // The last remaining build can't be removed.
  EXPECT_FALSE(builds_.RemoveBuild("Initial Build"));
  EXPECT_EQ(Stored(), "Initial Build: Create;");
  // Without its create step, the only stored build can't be loaded, so the other two default
  // builds come back.
  GetProgramKey().Delete("Build\\Initial Build\\Create");
  EXPECT_EQ(Stored(), "Conversion Build: Convert Create;Final Build: Create Confirm;");
  EXPECT_THAT(user_.TakeMessages(), ElementsAre(HasSubstr("no create step")));
}

TEST_F(Builds, CopiesVariantsAndRemovesThemWithTheirBase) {
  const std::string name = GetUniqueNewDescName("BrixaFlatFile::RECID", FLTTYPE_TO);
  const std::string variant = *CopyTool("BrixaFlatFile::RECID", FLTTYPE_TO, name);
  EXPECT_EQ(variant + " " + *GetFilterDescByName(variant, FLTTYPE_TO),
            "BrixaFlatFile::New1 New Brixa Flat File");
  EXPECT_EQ(GetUniqueNewDescName(variant, FLTTYPE_TO), name + "1");
  EXPECT_THAT(ListIntermediateWriters(), Contains(testing::Field(&Tool::key, variant)));

  const uikit::Key entry =
      GetToolSession()->tools.GetSubkey("ToFlt").GetSubkey(variant).GetSubkey("ChainFlt\\FileSplitter");
  SetAttachedTools(variant, FLTTYPE_TO, FLTTYPE_CHAIN, {"Gone", "FileSplitter"});
  entry.Write("Level", "Chapter");
  // FileSplitter is in the old and the new list, so its Level must survive when Remapper takes the
  // place of Gone.
  SetAttachedTools(variant, FLTTYPE_TO, FLTTYPE_CHAIN, {"Remapper", "FileSplitter"});
  EXPECT_THAT(GetAttachedTools(variant, FLTTYPE_TO, FLTTYPE_CHAIN), ElementsAre("Remapper", "FileSplitter"));
  EXPECT_EQ(entry.Read("Level"), "Chapter");

  // Removing one variant leaves its siblings alone, whereas removing the base removes every
  // variant with it.
  RemoveFilter("BrixaFlatFile::RECID", FLTTYPE_TO);
  EXPECT_TRUE(GetFilterDescByName(variant, FLTTYPE_TO));
  RemoveFilter("BrixaFlatFile", FLTTYPE_TO);
  for (const Tool& tool : ListTools(FLTTYPE_TO)) EXPECT_NE(GetBaseTool(tool.key), "BrixaFlatFile");
}

}  // namespace
}  // namespace infobase_builder
