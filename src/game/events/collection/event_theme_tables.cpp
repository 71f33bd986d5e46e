// All sprites, colours and text materials of a collection event's screens, with their defaults. Values
// without a default stay as in the screen's layout. An image without any sprite is hidden.
#include "game/events/collection/collection_event_theme_config.h"

namespace com::kvib::qiv::data {

namespace ThemeTables {
namespace {

using Engine::Colour;
using Row = EventThemePart::Row;
using Sheet = EventThemeSheet;

constexpr Row Sprites(std::string_view names, std::string_view sprite = {}) {
  return {.kind = Row::Kind::Sprite, .names = names, .sprite = sprite};
}
constexpr Row Colours(std::string_view names, Colour Sheet::*fromSheet = nullptr) {
  return {.kind = Row::Kind::Colour, .names = names, .fromSheet = fromSheet};
}
constexpr Row Colours(std::string_view names, Colour colour) {
  return {.kind = Row::Kind::Colour, .names = names, .colour = colour};
}
constexpr Colour cream = Colour::Hex(0xfff8ea), gold = Colour::Hex(0xffe27a), white = Colour::Hex(0xffffff);

constexpr Row ftue[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("PanelBase", "panel"),
    Sprites("PanelPattern", "pattern"),
    Sprites("HeadlineBanner", "ribbon"),
    Sprites("FtueImage", "scene"),
    Sprites("FtueCollectableLeft FtueCollectableRight", "find"),
    Sprites("TopPanelEdgeBottom", "trim"),
    Sprites("CloseButtonBackground PanelBorder TopPanelEdgeTop HeadlineCover PlayButton"),
    Colours("HeadlineTextColor FtueTextColor", cream),
    Colours("HeadlineTextMaterial", &Sheet::edge),
    Colours("FtueTextMaterial TopPanelColor", &Sheet::deep),
    Colours("ContentTextColor", &Sheet::ink),
    Colours("ContentTextBackgroundColor", &Sheet::soft),
    Colours("ContentTextMaterial PlayButtonTextColor PlayButtonTextMaterial"),
};

constexpr Row welcome[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("PanelBase", "panel"),
    Sprites("PanelPattern", "pattern"),
    Sprites("HeadlineBanner", "ribbon"),
    Sprites("BackgroundImage", "scene"),
    Sprites("ForegroundImage", "vessel"),
    Sprites("EmbeddedPanelEdgeBottom", "trim"),
    Sprites("CloseButtonBackground PanelBorder EmbeddedPanelEdgeTop HeadlineCover OkButtonImage"),
    Colours("HeadlineTextColor TimerTextColor", cream),
    Colours("HeadlineTextMaterial", &Sheet::edge),
    Colours("PetVisualsGlowColor PetVisualsGlowBeamsColor", &Sheet::glow),
    Colours("TimerBoxColor", &Sheet::deep),
    Colours("ContentTextColor", &Sheet::ink),
    Colours("TimerTextMaterial ContentTextMaterial OkButtonTextColor OkButtonTextMaterial"),
};

constexpr Row information[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("PanelBase", "panel"),
    Sprites("PanelPattern", "pattern"),
    Sprites("HeadlineBanner", "ribbon"),
    Sprites("InformationElementA", "find"),
    Sprites("InformationElementB", "vessel"),
    Sprites("InformationArrow", "events/collection/arrow"),
    Sprites("TopPanelEdgeBottom", "trim"),
    Sprites("CloseButtonBackground PanelBorder TopPanelEdgeTop HeadlineCover OkButton"),
    Colours("HeadlineTextColor PlusSignColor", cream),
    Colours("HeadlineTextMaterial", &Sheet::edge),
    Colours("PlusSignMaterial", &Sheet::deep),
    Colours("TopPanelColor", &Sheet::soft),
    Colours("InformationTextColor", &Sheet::ink),
    Colours("InformationTextMaterial OkButtonTextColor OkButtonTextMaterial"),
};

constexpr Row contributors[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("PanelBase", "panel"),
    Sprites("PanelPattern", "pattern"),
    Sprites("HeadlineBanner", "ribbon"),
    Sprites("CollectableHazardImage", "find"),
    Sprites("EmbeddedEdgeBottom", "trim"),
    Sprites("CloseButtonBackground PanelBorder EmbeddedEdgeTop HeadlineCover"),
    Colours("HeadlineTextColor", cream),
    Colours("HeadlineTextMaterial", &Sheet::edge),
    Colours("EmbeddedBackground", &Sheet::soft),
    Colours("SeparatorLineColor", &Sheet::frame),
    Colours("RankTextColor AmountTextColor", &Sheet::ink),
    Colours("RankTextMaterial AmountTextMaterial"),
};

constexpr Row mainScreen[] = {
    Sprites("BackgroundSprite", "panel"),
    Sprites("HeaderSprite", "ribbon"),
    Sprites("HeaderBannerSprite", "scene"),
    Sprites("SeparatorGradientSprite", "trim"),
    Sprites("ProgressBarCounterBackgroundSprite", "find"),
    Sprites("CloseButtonSprite", "ui/close"),
    Sprites("InfoButtonSprite", "events/collection/info"),
    Sprites("TopRankSectionBackground TopRankSectionBackgroundShadow", "events/collection/plate"),
    Sprites("RewardBackgroundSprite RewardBackgroundShadowSprite", "events/collection/disc"),
    Sprites("ProgressBarFillSprite", "events/collection/bar#fill"),
    Sprites("ProgressBarBackgroundSprite", "events/collection/bar#groove"),
    Sprites("ProgressBarOutlineSprite", "events/collection/bar#outline"),
    Colours("HeaderTextFontColor HeaderBannerTextFontColor RewardBackgroundColor", cream),
    Colours("SeparatorGradientColor RankingButtonColor", white),
    Colours("HeaderTextFontMaterial", &Sheet::edge),
    Colours("HeaderBannerTextFontMaterial ProgressBarBackgroundColor EventItemBackgroundHoleFillerColor",
            &Sheet::deep),
    Colours("TopRankSectionBackgroundColor RewardMainBackgroundColor", &Sheet::soft),
    Colours("TopRankSectionBackgroundShadowColor ProgressBarOutlineColor RewardBackgroundShadowColor",
            &Sheet::frame),
    Colours("TopRankSectionFontColor RewardMainBackgroundTextColor", &Sheet::ink),
    Colours("ProgressBarFillColor GlowingTailCircularColor", &Sheet::accent),
    Colours("GlowingTailHeadColor RewardGlowColor RewardBeamsColor", &Sheet::glow),
    Colours("RewardMainBackgroundTextMaterial RewardMainBackgroundText2Material"),
};

constexpr Row diamondShop[] = {
    Sprites("CollectibleItem", "find"),
    Colours("CollectibleItemAmountTextColor", cream),
    Colours("CollectibleItemAmountTextMaterial", &Sheet::deep),
};

constexpr Row reward[] = {
    Sprites("RewardBackground", "panel"),
    Sprites("RewardHeaderBackground", "ribbon"),
    Sprites("BackgroundTemplate", "scene"),
    Colours("RewardHeadlineTextColor", cream),
    Colours("RewardHeadlineTextMaterial", &Sheet::edge),
    Colours("RewardTextColor", &Sheet::ink),
    Colours("RewardTextMaterial"),
};

// A hard level has a dark background and light text.
constexpr Row pregame[] = {
    Sprites("CloseButton", "ui/close"),
    Sprites("BackgroundSprite", "panel"),
    Sprites("BackgroundHardLevelSprite", "events/collection/dark-paper"),
    Sprites("HeaderBackground", "ribbon"),
    Sprites("BackgroundTemplate", "scene"),
    Sprites("EmbeddedPanelEdgeBottom", "trim"),
    Sprites("EmbeddedPanelEdgeTop AdsCounterBackgroundImage"),
    Colours("BackgroundColor HeaderbarButtonsBackgroundColor EmbeddedPanelEdgeTopColor "
            "EmbeddedPanelEdgeBottomColor EmbeddedPanelEdgeTopColorHard EmbeddedPanelEdgeBottomColorHard",
            white),
    Colours("HeaderLevelTextColor HeaderLevelObjectiveTextColor HardHeaderLevelObjectiveTextColor "
            "HardBoosterTextColor AdsCounterTextColor",
            cream),
    Colours("HardHeaderLevelTextColor HardBoosterTitleTextColor", gold),
    Colours("HeaderLevelTextMaterial HardHeaderLevelTextMaterial", &Sheet::edge),
    Colours("BackgroundHardLevelColor EmbeddedPanelColor HeaderLevelObjectiveTextMaterial "
            "HardHeaderLevelObjectiveTextMaterial AdsCounterTextMaterial AdsCounterBackgroundColor",
            &Sheet::deep),
    Colours("EmbeddedPanelColorHard", gold),
    Colours("BoosterTitleTextColor", &Sheet::quiet),
    Colours("BoosterTextColor", &Sheet::ink),
    Colours(
        "BoosterTitleTextMaterial HardBoosterTitleTextMaterial BoosterTextMaterial HardBoosterTextMaterial"),
};

constexpr Row postgame[] = {
    Sprites("PanelBackground", "panel"),
    Sprites("PanelBackgroundHardLevel", "events/collection/dark-paper"),
    Sprites("HeaderBackground", "ribbon"),
    Sprites("BackgroundTemplate", "scene"),
    Sprites("CollectionEventRewardIcon", "find"),
    Sprites("EmbeddedPanelEdgeBottom", "trim"),
    Sprites("EmbeddedPanelEdgeTop"),
    Colours("PanelBackgroundColor EmbeddedPanelEdgeTopColor EmbeddedPanelEdgeBottomColor "
            "EmbeddedPanelEdgeTopColorHard EmbeddedPanelEdgeBottomColorHard",
            white),
    Colours("HeadingTextColor HardRewardCaptionTextColor", cream),
    Colours("HardScoreTextColor EmbeddedPanelColorHard", gold),
    Colours("HeadingTextMaterial", &Sheet::edge),
    Colours("PanelBackgroundHardLevelColor EmbeddedPanelColor", &Sheet::deep),
    Colours("ScoreTextColor RewardAmountTextColor", &Sheet::ink),
    Colours("RewardCaptionTextColor", &Sheet::quiet),
    Colours("RewardAmountBackgroundColor", &Sheet::soft),
    Colours("ScoreTextColorMaterial HardScoreTextColorMaterial RewardCaptionTextMaterial "
            "HardRewardCaptionTextMaterial RewardAmountTextMaterial"),
};

}  // namespace
}  // namespace ThemeTables

void CollectionEventThemeConfig::CompleteScreens() {
  ftueScreen.Complete(ThemeTables::ftue, sheet);
  welcomeScreen.Complete(ThemeTables::welcome, sheet);
  informationScreen.Complete(ThemeTables::information, sheet);
  contributors.Complete(ThemeTables::contributors, sheet);
  mainScreen.Complete(ThemeTables::mainScreen, sheet);
  diamondShopScreen.Complete(ThemeTables::diamondShop, sheet);
  reward.Complete(ThemeTables::reward, sheet);
  pregame.Complete(ThemeTables::pregame, sheet);
  postgame.Complete(ThemeTables::postgame, sheet);
}

}  // namespace com::kvib::qiv::data
