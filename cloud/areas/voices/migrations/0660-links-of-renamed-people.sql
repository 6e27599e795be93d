-- A rename in the recordings gave a voice its person's new key, and left their link at the old one. The link of the present
-- voice is known exactly.
UPDATE voice_withdraw_links SET person_key = renamed.person_key
FROM voice_samples AS renamed
WHERE renamed.withdraw_token_hash = token_hash AND renamed.person_key IS NOT NULL;

-- For any other, the sample still has the name under which it was given. Two people may have had one name, one after the
-- other: their links stay, or one of them would delete the other's voice.
UPDATE voice_withdraw_links SET person_key = renamed.person_key
FROM voice_samples AS renamed
WHERE renamed.user_id = voice_withdraw_links.user_id
  AND renamed.person_key IS NOT NULL
  AND fold_words(renamed.name) = voice_withdraw_links.person_key
  AND NOT EXISTS (
    SELECT 1 FROM voice_samples AS other
    WHERE other.user_id = renamed.user_id AND other.person_key IS NOT renamed.person_key
      AND fold_words(other.name) = voice_withdraw_links.person_key
  )
  AND NOT EXISTS (
    SELECT 1 FROM voice_samples AS kept
    WHERE kept.user_id = voice_withdraw_links.user_id AND kept.person_key = voice_withdraw_links.person_key
  )
  AND NOT EXISTS (
    SELECT 1 FROM person_aliases AS alias
    WHERE alias.user_id = voice_withdraw_links.user_id AND alias.key = voice_withdraw_links.person_key
  );
