// Written by scripts/drawStickers.ts.
import haluCrittersBearBlush from '@/../assets/stickers/halu-critters/bear-blush.webp';
import haluCrittersBunnyLove from '@/../assets/stickers/halu-critters/bunny-love.webp';
import haluCrittersBunnyWow from '@/../assets/stickers/halu-critters/bunny-wow.webp';
import haluCrittersCatAngry from '@/../assets/stickers/halu-critters/cat-angry.webp';
import haluCrittersCatLol from '@/../assets/stickers/halu-critters/cat-lol.webp';
import haluCrittersCatLove from '@/../assets/stickers/halu-critters/cat-love.webp';
import haluCrittersChickYay from '@/../assets/stickers/halu-critters/chick-yay.webp';
import haluCrittersDogCool from '@/../assets/stickers/halu-critters/dog-cool.webp';
import haluCrittersDogHappy from '@/../assets/stickers/halu-critters/dog-happy.webp';
import haluCrittersDogSad from '@/../assets/stickers/halu-critters/dog-sad.webp';
import haluCrittersFoxWink from '@/../assets/stickers/halu-critters/fox-wink.webp';
import haluCrittersFrogOk from '@/../assets/stickers/halu-critters/frog-ok.webp';
import haluCrittersKoalaHug from '@/../assets/stickers/halu-critters/koala-hug.webp';
import haluCrittersPandaHi from '@/../assets/stickers/halu-critters/panda-hi.webp';
import haluCrittersPandaSleepy from '@/../assets/stickers/halu-critters/panda-sleepy.webp';
import haluCrittersPigParty from '@/../assets/stickers/halu-critters/pig-party.webp';
import haluFacesAngry from '@/../assets/stickers/halu-faces/angry.webp';
import haluFacesBlush from '@/../assets/stickers/halu-faces/blush.webp';
import haluFacesCool from '@/../assets/stickers/halu-faces/cool.webp';
import haluFacesCry from '@/../assets/stickers/halu-faces/cry.webp';
import haluFacesGrin from '@/../assets/stickers/halu-faces/grin.webp';
import haluFacesJoy from '@/../assets/stickers/halu-faces/joy.webp';
import haluFacesKiss from '@/../assets/stickers/halu-faces/kiss.webp';
import haluFacesLove from '@/../assets/stickers/halu-faces/love.webp';
import haluFacesParty from '@/../assets/stickers/halu-faces/party.webp';
import haluFacesSad from '@/../assets/stickers/halu-faces/sad.webp';
import haluFacesSleepy from '@/../assets/stickers/halu-faces/sleepy.webp';
import haluFacesStarstruck from '@/../assets/stickers/halu-faces/starstruck.webp';
import haluFacesSweat from '@/../assets/stickers/halu-faces/sweat.webp';
import haluFacesThink from '@/../assets/stickers/halu-faces/think.webp';
import haluFacesWink from '@/../assets/stickers/halu-faces/wink.webp';
import haluFacesWow from '@/../assets/stickers/halu-faces/wow.webp';
import haluThingsBalloon from '@/../assets/stickers/halu-things/balloon.webp';
import haluThingsBrokenHeart from '@/../assets/stickers/halu-things/broken-heart.webp';
import haluThingsCake from '@/../assets/stickers/halu-things/cake.webp';
import haluThingsCheck from '@/../assets/stickers/halu-things/check.webp';
import haluThingsCoffee from '@/../assets/stickers/halu-things/coffee.webp';
import haluThingsFire from '@/../assets/stickers/halu-things/fire.webp';
import haluThingsGift from '@/../assets/stickers/halu-things/gift.webp';
import haluThingsHaluShield from '@/../assets/stickers/halu-things/halu-shield.webp';
import haluThingsHeart from '@/../assets/stickers/halu-things/heart.webp';
import haluThingsMoon from '@/../assets/stickers/halu-things/moon.webp';
import haluThingsPizza from '@/../assets/stickers/halu-things/pizza.webp';
import haluThingsRocket from '@/../assets/stickers/halu-things/rocket.webp';
import haluThingsSparkles from '@/../assets/stickers/halu-things/sparkles.webp';
import haluThingsStar from '@/../assets/stickers/halu-things/star.webp';
import haluThingsSun from '@/../assets/stickers/halu-things/sun.webp';
import haluThingsZap from '@/../assets/stickers/halu-things/zap.webp';
import haluWordsAreyWah from '@/../assets/stickers/halu-words/arey-wah.webp';
import haluWordsBasKar from '@/../assets/stickers/halu-words/bas-kar.webp';
import haluWordsBusy from '@/../assets/stickers/halu-words/busy.webp';
import haluWordsChalo from '@/../assets/stickers/halu-words/chalo.webp';
import haluWordsCongrats from '@/../assets/stickers/halu-words/congrats.webp';
import haluWordsDhanyavaad from '@/../assets/stickers/halu-words/dhanyavaad.webp';
import haluWordsGoodMorning from '@/../assets/stickers/halu-words/good-morning.webp';
import haluWordsGoodNight from '@/../assets/stickers/halu-words/good-night.webp';
import haluWordsHappyBirthday from '@/../assets/stickers/halu-words/happy-birthday.webp';
import haluWordsHello from '@/../assets/stickers/halu-words/hello.webp';
import haluWordsKyaBaat from '@/../assets/stickers/halu-words/kya-baat.webp';
import haluWordsLol from '@/../assets/stickers/halu-words/lol.webp';
import haluWordsLoveYou from '@/../assets/stickers/halu-words/love-you.webp';
import haluWordsMissYou from '@/../assets/stickers/halu-words/miss-you.webp';
import haluWordsNamaste from '@/../assets/stickers/halu-words/namaste.webp';
import haluWordsOk from '@/../assets/stickers/halu-words/ok.webp';
import haluWordsOnMyWay from '@/../assets/stickers/halu-words/on-my-way.webp';
import haluWordsSorry from '@/../assets/stickers/halu-words/sorry.webp';
import haluWordsThankYou from '@/../assets/stickers/halu-words/thank-you.webp';
import haluWordsWow from '@/../assets/stickers/halu-words/wow.webp';

/** The pictures of the stickers that come with the app, by pack and id. */
export const BUNDLED_STICKER_ASSETS: Readonly<Record<string, typeof haluFacesGrin>> = {
  'halu-critters/bear-blush': haluCrittersBearBlush,
  'halu-critters/bunny-love': haluCrittersBunnyLove,
  'halu-critters/bunny-wow': haluCrittersBunnyWow,
  'halu-critters/cat-angry': haluCrittersCatAngry,
  'halu-critters/cat-lol': haluCrittersCatLol,
  'halu-critters/cat-love': haluCrittersCatLove,
  'halu-critters/chick-yay': haluCrittersChickYay,
  'halu-critters/dog-cool': haluCrittersDogCool,
  'halu-critters/dog-happy': haluCrittersDogHappy,
  'halu-critters/dog-sad': haluCrittersDogSad,
  'halu-critters/fox-wink': haluCrittersFoxWink,
  'halu-critters/frog-ok': haluCrittersFrogOk,
  'halu-critters/koala-hug': haluCrittersKoalaHug,
  'halu-critters/panda-hi': haluCrittersPandaHi,
  'halu-critters/panda-sleepy': haluCrittersPandaSleepy,
  'halu-critters/pig-party': haluCrittersPigParty,
  'halu-faces/angry': haluFacesAngry,
  'halu-faces/blush': haluFacesBlush,
  'halu-faces/cool': haluFacesCool,
  'halu-faces/cry': haluFacesCry,
  'halu-faces/grin': haluFacesGrin,
  'halu-faces/joy': haluFacesJoy,
  'halu-faces/kiss': haluFacesKiss,
  'halu-faces/love': haluFacesLove,
  'halu-faces/party': haluFacesParty,
  'halu-faces/sad': haluFacesSad,
  'halu-faces/sleepy': haluFacesSleepy,
  'halu-faces/starstruck': haluFacesStarstruck,
  'halu-faces/sweat': haluFacesSweat,
  'halu-faces/think': haluFacesThink,
  'halu-faces/wink': haluFacesWink,
  'halu-faces/wow': haluFacesWow,
  'halu-things/balloon': haluThingsBalloon,
  'halu-things/broken-heart': haluThingsBrokenHeart,
  'halu-things/cake': haluThingsCake,
  'halu-things/check': haluThingsCheck,
  'halu-things/coffee': haluThingsCoffee,
  'halu-things/fire': haluThingsFire,
  'halu-things/gift': haluThingsGift,
  'halu-things/halu-shield': haluThingsHaluShield,
  'halu-things/heart': haluThingsHeart,
  'halu-things/moon': haluThingsMoon,
  'halu-things/pizza': haluThingsPizza,
  'halu-things/rocket': haluThingsRocket,
  'halu-things/sparkles': haluThingsSparkles,
  'halu-things/star': haluThingsStar,
  'halu-things/sun': haluThingsSun,
  'halu-things/zap': haluThingsZap,
  'halu-words/arey-wah': haluWordsAreyWah,
  'halu-words/bas-kar': haluWordsBasKar,
  'halu-words/busy': haluWordsBusy,
  'halu-words/chalo': haluWordsChalo,
  'halu-words/congrats': haluWordsCongrats,
  'halu-words/dhanyavaad': haluWordsDhanyavaad,
  'halu-words/good-morning': haluWordsGoodMorning,
  'halu-words/good-night': haluWordsGoodNight,
  'halu-words/happy-birthday': haluWordsHappyBirthday,
  'halu-words/hello': haluWordsHello,
  'halu-words/kya-baat': haluWordsKyaBaat,
  'halu-words/lol': haluWordsLol,
  'halu-words/love-you': haluWordsLoveYou,
  'halu-words/miss-you': haluWordsMissYou,
  'halu-words/namaste': haluWordsNamaste,
  'halu-words/ok': haluWordsOk,
  'halu-words/on-my-way': haluWordsOnMyWay,
  'halu-words/sorry': haluWordsSorry,
  'halu-words/thank-you': haluWordsThankYou,
  'halu-words/wow': haluWordsWow,
};
