// What every server of this service has, the one outside included: the page to look at before the app leans on something.
// What the local server has beyond it stands in SERVER.md; PLAIN=1 leaves that out (plain.ts).
//
// A row of words names fields. Behind a field its record stands in brackets or by its name in `RECORDS`; `Any` is whatever
// lies there. `!`: without this field the whole isn't said.

export const RECORDS: Record<string, string> = {
  Any: '*',
  User: `Privacy id public_id username display_name role avatar phone bio last_seen last_seen_hidden blocked_by_me
    wallet_balance wallpaper`,
  Privacy: 'phone_visibility last_seen_visibility profile_photo_visibility bio_visibility forward_visibility',
  Member: 'User member_role',
  Person: 'id username display_name avatar',
  Contact: 'name user:User',
  Chat: `id type title avatar peer_id peer_username peer_last_seen peer_last_seen_hidden unread marked_unread
    last_read_message_id muted chat_pinned archived secret my_role member_count members_can_post
    members_can_media last_message:Message`,
  WholeChat: 'Chat description username is_public invite_code join_mode slowmode discussion_chat_id',
  FoundChat: 'id joined banned join_mode title avatar username member_count type description',
  SecretChat: 'id state ttl my_pub peer_pub peer(display_name) initiator',
  Message: `id chat_id sender_id sender_name created_at type text client_id enc enc_key file_path file_name file_size
    duration thumb waveform w h view_ttl viewed_at reply_to reply_sender reply_text reply_type reply_enc
    reply_key forward_from forward_from_id forward_from_type story_id story_file story_kind edited_at read
    delivered pinned expires_at views reactions:Reaction poll:Poll deleted`,
  Pinned: 'Message is_global',
  Reaction: 'emoji user_id display_name',
  Poll: 'question options(id text votes) my_votes total_voters multiple',
  Stickers: 'id title installed stickers(file_path)',

  Story: `id type file_path caption bg_color created_at audience elements:Any polls:Any my_emoji viewed answer_count
      view_count`,
  StoryGroup: 'user(id display_name avatar) stories:Story all_viewed close muted',
  Highlight: 'id title cover bg count',

  Caller: 'id name avatar',
  InCall: 'Caller away muted cam',

  Service: 'id status note email service_type gb days price expiry_at created_at is_test auto_renew gb_left',
  Live: 'sub_url links copy_links used totalGB expiryTime enable',
  Plan: 'id title description service_type gb days price icon ribbon(text color auto) active',
  Pricing: `regular(gb day) national(gb day) reseller_discount_pct builder(gb_min gb_max gb_step days) renew(gb_steps
      day_steps discount_pct)`,
  Shelf: 'key title sub icon on orders_only',
  Card: 'CardWords options:Option quote_options(id on title sub badge) fx',
  Option: 'id title sub badge fixed usd fee qmin qmax price left soldout instant instant_for',
  Order: `id item_id item_title option_id option_title qty icon tone status price created_at quoted_at paid_at
    progress_at done_at expires_at auto delivery has_goods guide reason quote_note fields(label value) info
    notes:Note`,
  Note: 'admin private text at',
  TopUp: 'id amount pay_rial method crypto_cur crypto_net crypto_addr crypto_amount status has_receipt created_at',
  NewTopUp: 'TopUp cur net address card card_name',
  Entry: 'kind note amount balance_after created_at',
  Pro: `on exempt here pro(active days_left until) media(on used limit left month resets_in files_used calls_used
    calls_counted) tiers(media calls intl free(media_mb) pro(media_mb) fixed(media) rates(voice video)) sale
    plans:ProPlan remind_days perks gift(on plans:ProPlan) gifts_sent(to_name days price created_at)
    history:ProPeriod balance no_gain`,
  ProPlan: 'i days price label tag',
  ProPeriod: 'source days price actor created_at',
  Invited: 'name username at status reward',

  StartFlow: 'order items:Any max delay gap',
  Gates: 'install_android install_ios install_desktop desktop_windows desktop_windows32 desktop_mac',
  Ticket: 'id subject status last_admin last_at last_body',
  Asked: 'id user_id username display_name note created_at',
  CardWords: 'id title desc long icon tone tag tag_color category kind mode note round fields:Any ask',
  PlanForm: 'title description service_type gb days price reseller_price audience panel_id active tag tag_color icon',
  PanelForm: 'name api_url username sub_sample service_type type active manual_only token password',
  Log: 'items(at text icon cat device ip by(username) sys user(id display_name username)) next keep_days',
  PanelType: 'value label short auth token hint',
  TunnelPick: `installed auto stale rows(name grade last_error tested_at speed_kbps latency_ms hold parallel cooling)
      history(text) test(running current stage done total lite finished) state last_error fails checked_at`,
  StoredCard: 'CardWords guide memo on fee_usd rate options(id on title sub badge usd toman qmin qmax empty)',
  Day: 'd v',
}

/** What it reads of a request, what it answers, and what a refusal says beside `error`: numbers that mean something, and fields. */
export type Row = readonly [reads?: string, says?: string, refuses?: string]

/**
 * Keys are the method and the path exactly as the router has them, without `/api` and with the
 * same parameter names; every-server.test.ts compares the two, so a route and its row must be
 * added, renamed or removed together. The place in the row decides the meaning, so an empty string
 * holds the place of a part with nothing to say, and `[]` says nothing at all. `POST /login` reads
 * `username auth password code`, answers `user` and `token`, and may refuse with `need2fa`. In
 * `402 409 price`, the numbers are HTTP statuses and `price` is a field.
 */
export const ROUTES: Record<string, Row> = {
  // Configuration and accounts
  'GET /config': [
    '',
    `app_name me:User ice_servers:Any ui(upload_max_mb default_theme install_prompt start_flow:StartFlow
      home_tiles:Any hero_title hero_sub support_tiles(k t sub hidden) group_max default_wallpaper) gates:Gates
      maint_sections maint_msg hidden_sections geo_probe_host access_origins vpn_recheck_min vpn_light version
      changelog client_build apk_build min_buy_build min_app_build signup_bonus vapid_key otp_enabled
      official_channel_id push_inhouse sub_mirror onboarding reseller_perks`,
  ],
  'GET /auth/params': ['u', 'salt ver'],
  'POST /register': ['username password display_name phone referral', 'user:User token'],
  'POST /login': ['username auth password code', 'user:User token', 'need2fa'],
  'POST /logout': [],
  'POST /auth/upgrade': ['auth wrapped'],
  'POST /password/forgot': ['phone'],
  'POST /password/reset': ['phone code password'],
  'POST /password/recover/begin': ['username', 'salt'],
  'POST /password/recover/verify': ['username rc_auth', 'kdf_salt blob pub kind'],
  'POST /password/recover/finish': ['username rc_auth auth_proof wrapped_v2 code', 'user:User token', 'need2fa'],
  'POST /password/help': ['username phone note dev_pub ticket_hash push'],
  'POST /password/help/status': ['ticket', 'status box username'],
  'POST /me/password': ['current password cur_auth auth wrapped'],
  'PATCH /me': ['display_name bio username phone', 'user:User'],
  'PATCH /me/privacy': ['Privacy', 'user:Privacy'],
  'PATCH /me/wallpaper': ['wallpaper'],
  'POST /me/photos': ['file', 'avatar'],
  'DELETE /me/photos/:id': ['', 'avatar'],
  'GET /sessions': ['', 'sessions(device current ip last_active)'],
  'DELETE /sessions/others': [],
  'POST /client/state': ['version platform kind notif sdk vpn'],
  'POST /push/subscribe': ['subscription'],
  'POST /push/unsubscribe': ['endpoint'],
  'POST /push/fcm/register': ['token device'],
  'POST /push/fcm/unregister': ['token'],
  'POST /presence/away': ['sid'],
  'POST /presence/active': ['sid'],

  // Keys and secret chats
  'GET /e2ee/me': ['', 'pub priv_wrapped priv_v2 old(pub v1 v2 rc rc_salt)'],
  'POST /e2ee/keys': ['pub priv_wrapped wrapped_only', '', '409'],
  'POST /e2ee/rotate': ['auth pub priv_v2'],
  'GET /e2ee/recovery-code': ['', 'has confirmed blob salt'],
  'POST /e2ee/recovery-code': ['wrapped rc_salt rc_auth'],
  'POST /e2ee/recovery-code/confirm': [],
  'POST /e2ee/event': ['kind how'],
  'GET /e2ee/key/:id': ['', 'pub'],
  'GET /e2ee/chat/:id/keys': ['', 'keys(user_id pub)'],
  'GET /e2ee/retry': ['', 'items(message_id user_id pub own created_at)'],
  'POST /e2ee/retry': ['ids'],
  'POST /e2ee/rewrap': ['items'],
  'GET /secret': ['', 'chats:SecretChat'],
  'POST /secret/create': ['peer_id pub', 'chat:SecretChat existed'],
  'POST /secret/:id/accept': ['pub', 'chat:SecretChat'],
  'POST /secret/:id/reject': [],
  'POST /secret/:id/ttl': ['ttl'],

  // Chats
  'GET /chats': ['', 'chats:Chat'],
  'POST /chats': ['type title description is_public', 'chat(id title invite_code)'],
  'POST /chats/private': ['user_id', 'chat:Chat'],
  'GET /chats/username/:name': ['', 'chat:FoundChat'],
  'GET /invite/:code': ['', 'chat:FoundChat'],
  'POST /invite/:code/join': ['', 'requested chat_id'],
  'GET /chats/:id': ['', 'chat:WholeChat members:Member'],
  'PATCH /chats/:id': ['title description avatar remove_avatar', 'chat:WholeChat'],
  'DELETE /chats/:id': [],
  'DELETE /chats/:id/history': ['for_everyone'],
  'POST /chats/:id/join': ['', 'requested'],
  'POST /chats/:id/leave': ['', 'new_owner deleted'],
  'POST /chats/:id/unread': ['on'],
  'POST /chats/:id/mute': ['until'],
  'POST /chats/:id/pin': ['pinned'],
  'POST /chats/:id/archive': ['archived'],
  'GET /chats/:id/messages': ['before after around q', 'messages:Message more'],
  'GET /chats/:id/pins': ['', 'messages:Pinned'],
  'GET /chats/:id/scheduled': ['', 'scheduled(id text send_at enc enc_key)'],
  'POST /chats/:id/scheduled': ['enc body keys text send_at'],
  'DELETE /scheduled/:id': [],
  'GET /chats/:id/views': ['ids', 'views:Any'],
  'GET /chats/:id/shared/counts': ['', 'counts(media files music voice links gifs)'],
  'GET /chats/:id/shared/:category': ['', 'items:Message'],
  'POST /chats/:id/members': ['user_id'],
  'PATCH /chats/:id/members/:user': ['role'],
  'DELETE /chats/:id/members/:user': [],
  'GET /chats/:id/requests': ['', 'requests:Person'],
  'POST /chats/:id/requests/:user': ['approve'],
  'GET /chats/:id/stats': ['', 'members joined_7d messages_7d pending_requests top_senders(display_name n)'],
  'PATCH /chats/:id/username': ['username', 'username'],
  'POST /chats/:id/invite/revoke': ['', 'invite_code'],
  'PATCH /chats/:id/settings': ['join_mode members_can_post members_can_media slowmode discussion_chat_id'],
  'POST /messages/:id/open': ['', 'ttl'],
  'POST /messages/:id/burn': [],
  'POST /messages/:id/screenshot': [],
  'POST /messages/:id/star': ['starred'],
  'GET /messages/:id/readers': ['', 'readers:User too_many'],
  'GET /starred': ['', 'starred(id chat_id text file_name type sender_name chat_title created_at)'],
  'POST /reports': ['target_type target_id reason'],
  'GET /link-preview': ['message_id url', 'preview(site title description)'],
  'GET /search': [
    'q',
    `messages(id chat_id chat_title sender_name text created_at) users:Person chats(id title avatar type joined)
      files(id chat_id chat_title file_name file_size)`,
  ],
  'GET /stickers': [
    '',
    'mine(id file_path kind) packs:Stickers featured:Stickers gif_packs:Stickers shared(file_path)',
  ],
  'GET /stickers/lookup': ['path', 'pack:Stickers saved'],
  'POST /stickers/save': ['path kind'],
  'POST /stickers/mine': ['file kind'],
  'DELETE /stickers/mine/:id': [],
  'POST /stickers/packs/:id/install': ['on'],
  'POST /stickers/packs/order': ['ids'],
  'POST /upload': ['file', 'file_path file_name file_size'],
  'GET /upload/status': ['id', 'received'],
  'POST /upload/chunk': ['id index', '', '408 429'],
  'POST /upload/finalize': ['id total name', 'file_path file_name file_size'],
  'POST /call/leave': ['room'],

  // People and stories
  'GET /users/search': ['q', 'users:Person'],
  'GET /users/:id': ['', 'user:User'],
  'GET /users/:id/photos': ['', 'photos(id file_path)'],
  'GET /online': ['', 'online'],
  'GET /blocks': ['', 'blocks:Person'],
  'POST /blocks': ['user_id'],
  'DELETE /blocks/:id': [],
  'GET /contacts': ['', 'contacts:Contact'],
  'POST /contacts': ['name phone', 'contact:Contact'],
  'POST /contacts/sync': ['contacts', 'synced contacts:Contact'],
  'GET /contacts/sync-key': ['', 'key'],
  'POST /contacts/vcf': ['', 'synced matched'],
  'POST /contacts/vcf/:key': ['', 'synced matched'],
  'GET /stories': ['', 'story_groups:StoryGroup'],
  'POST /stories': ['file_path type audience elements notify'],
  'DELETE /stories/:id': [],
  'GET /stories/mine': ['', 'stories:Story'],
  'POST /stories/mute': ['user_id on'],
  'GET /stories/close-friends': ['', 'users:Person'],
  'POST /stories/close-friends': ['ids'],
  'POST /stories/:id/view': ['emoji'],
  'POST /stories/:id/vote': ['el choice', 'polls:Any'],
  'POST /stories/:id/answer': ['el body key'],
  'GET /stories/:id/views': ['', 'views(display_name avatar viewed_at emoji votes(el choice))'],
  'GET /stories/:id/answers': ['', 'answers(id user_id display_name avatar created_at body key)'],
  'DELETE /stories/:id/answers/:answer': [],
  'GET /users/:id/highlights': ['', 'highlights:Highlight'],
  'GET /highlights': ['', 'highlights:Highlight'],
  'POST /highlights': ['title cover story_ids story_id'],
  'POST /highlights/order': ['ids'],
  'GET /highlights/:id': ['', 'highlight(id title) group:StoryGroup'],
  'PATCH /highlights/:id': ['title cover'],
  'DELETE /highlights/:id': [],
  'POST /highlights/:id/items': ['story_id'],
  'DELETE /highlights/:id/items/:story': [],

  // The shop
  'GET /plans': [
    '',
    `plans:Plan reg_msg nat_msg types(regular national) custom_order is_reseller pricing:Pricing
      store(sections:Shelf default_tab services:Card)`,
  ],
  'GET /test-account': ['', 'enabled can_claim mb hours max'],
  'POST /test-account/claim': ['', 'service_id links'],
  'POST /discounts/check': ['plan_id service_type gb days code', 'discount final'],
  'POST /orders': ['plan_id service_type gb days custom_name code order_key', 'duplicate'],
  'GET /services': ['', 'services:Service'],
  'GET /services/:id': ['', 'service:Service live:Live error'],
  'POST /services/:id/toggle': ['enable'],
  'POST /services/:id/autorenew': ['on', 'auto_renew'],
  'POST /services/:id/rotate': ['', 'sub_url links'],
  'POST /services/:id/renew': ['mode plan_id gb days order_key', 'duplicate'],
  'GET /shop/info': [
    '',
    `banner(text kind) guide_steps(t d) tutorials:Any reseller_perks faq(q a) apps:Any app_links:Any
      app_icons:Any apk_sizes:Any apk_size terms notes`,
  ],
  'GET /reports': ['', 'transactions(kind amount created_at)'],
  'GET /wallet': ['', 'balance topups:TopUp transactions:Entry'],
  'GET /pay/info': [
    '',
    `card card_name min_topup topup_presets crypto_wallets(cur net address enabled) crypto_autodetect
      referral_reward referral_msg signup_bonus usd_rate_mode usd_toman_manual usd_toman_auto usd_toman prices:Any`,
  ],
  'POST /wallet/topup': ['amount method cur', 'NewTopUp', '409'],
  'POST /wallet/topup/:id/receipt': ['receipt receipt_text txid'],
  'DELETE /wallet/topup/:id': [],
  'GET /tickets': ['', 'tickets(Ticket)'],
  'GET /tickets/:id': [
    '',
    'ticket(subject status service(label type gb)) messages(from_admin name body images image created_at)',
  ],
  'POST /tickets': ['subject body service_id images', 'id'],
  'POST /tickets/:id/reply': ['body images'],
  'POST /tickets/:id/close': [],
  'GET /reseller/request': ['', 'is_reseller request(status)'],
  'POST /reseller/request': ['note'],
  'GET /reseller/summary': [
    '',
    'balance discount_pct customers active total_spent sub_resellers(display_name username) network_customers',
  ],
  'POST /reseller/bulk': ['count gb days service_type custom_name order_key', 'duplicate count failed total'],
  'GET /referral': ['', 'code app_name msg bonus reward count earned invitees:Invited'],
  'POST /shop/service-order': [
    'id option qty expect fields info order_key',
    'order:Order duplicate',
    '402 409 price left soldout field need',
  ],
  'POST /shop/service-quote': ['id option fields info order_key', 'order:Order duplicate', 'field'],
  'GET /shop/service-orders': ['', 'orders:Order'],
  'GET /shop/service-orders/:id': ['', 'order:Order'],
  'POST /shop/service-orders/:id/note': ['text', 'notes:Note'],
  'POST /shop/service-orders/:id/cancel': ['', 'order:Order'],
  'POST /shop/service-orders/:id/pay': ['expect order_key', 'order:Order duplicate', '402 409 410 price status'],
  'POST /shop/service-request': ['id', 'chat_id text'],
  'GET /pro/status': ['', 'Pro'],
  'GET /pro/where': ['', 'net'],
  'GET /pro/peer/:id': ['', 'on pro gift user:Person'],
  'GET /pro/gift/find': ['q', 'users(Person pro ok why)'],
  'POST /pro/buy': ['plan days price order_key', 'status:Pro duplicate', '409 status:Pro'],
  'POST /pro/gift': ['to plan days price order_key', 'status:Pro duplicate', '402 409 balance status:Pro'],

  // The staff's console
  'GET /admin/overview': [
    '',
    `counts(topups tickets reports resellers services total) kpis(revenue_today revenue_7d online users
      msgs_today configs_active) health(cpu mem disk disk_free_gb disk_total_gb) daily:Day`,
  ],
  'GET /admin/home': [
    '',
    `needs(total topups(n) services tickets reports resellers recovery alerts panels_down:Any)
      state(discounts_active test_enabled test_mb test_hours pro_enabled pro_active card_last4 usd_rate
      autoapprove autoapprove_min maintenance panels)`,
  ],
  'GET /admin/clients': [
    '',
    `seen total_users on_latest online vpn_on vpn_starting push_reach outdated_reachable latest versions(version
      platform n) nudge_daily`,
  ],
  'POST /admin/notify-outdated': ['again', 'sent'],
  'POST /admin/settings': ['Any'],
  'GET /admin/start-flow': [
    '',
    'flow:StartFlow defaults:StartFlow gates(install_android install_ios install_desktop desktop_ready notif)',
  ],
  'POST /admin/start-flow': ['flow gates'],
  'GET /admin/runbook': ['', 'text'],
  'POST /admin/upload': ['file', 'url'],

  // People
  'GET /admin/users': [
    'q',
    'users(Person phone role status wallet_balance online kind version notif has_push pro_until net)',
  ],
  'GET /admin/users/:id/detail': [
    '',
    `user(Person phone role status wallet_balance created_at last_seen reseller_discount parent_id) stats(spent
      topped services_active services_total tickets_open) limits(on pro(active until) media(used limit month
      files_used files calls_used calls_counted override) calls(bytes secs_today) enforced(media)
      history:ProPeriod paid gift_paid gifts_given(n paid)) online client(kind version notif sdk at net) push(fcm
      web) services:Service tx:Entry referred_by(name username) invited:Invited tickets(id subject status last_at)
      sessions(device ip last_active) activity(action target at ip)`,
  ],
  'GET /admin/activity': ['kind q before limit', 'Log'],
  'GET /admin/users/:id/activity': ['kind q before limit', 'Log'],
  'GET /admin/activity.txt': ['kind q'],
  'GET /admin/users/:id/activity.txt': ['kind q'],
  'POST /admin/activity/settings': ['keep_days'],
  'POST /admin/users/:id/message': ['text'],
  'POST /admin/users/:id/wallet': ['amount note key', 'balance'],
  'POST /admin/users/:id/role': ['role'],
  'POST /admin/users/:id/reseller': ['discount parent_id'],
  'POST /admin/users/:id/status': ['status'],
  'POST /admin/users/:id/reset-password': ['password'],
  'POST /admin/users/:id/logout-all': ['', 'sessions_revoked'],
  'POST /admin/users/:id/pro': ['action days key', 'duplicate silent'],
  'POST /admin/users/:id/limits': ['quota_mb'],
  'POST /admin/users/:id/usage-reset': ['what'],
  'DELETE /admin/users/:id': [],
  'GET /admin/users/deleted': ['', 'users(id username display_name footprint(clean wallet_tx services topups spent))'],
  'POST /admin/users/:id/purge': ['confirm_financial'],
  'POST /admin/users/bulk': ['action ids key amount note text', 'done skipped already'],
  'GET /admin/online': ['', 'online(Person role) count'],
  'GET /admin/tickets': ['', 'tickets(Ticket user_id username display_name)'],
  'GET /admin/reports': ['', 'reports(id status target_type target_id target_user detail reason reporter created_at)'],
  'POST /admin/reports/:id/resolve': ['action'],
  'GET /admin/reseller-requests': ['', 'requests(Asked)'],
  'POST /admin/reseller-requests/:id/review': ['approve'],
  'GET /admin/recovery-requests': [
    '',
    'requests(Asked no_account phone_matches auto phone_claimed joined services last_topup(amount created_at))',
  ],
  'POST /admin/recovery-requests/:id': ['approve', 'code delivered'],

  // Money
  'GET /admin/topups': [
    'status',
    `topups(id user_id username display_name amount pay_rial method crypto_cur txid receipt_text receipt_path
      reviewer_label created_at reviewed_at) autoapprove(on min max)`,
  ],
  'POST /admin/topups/:id/review': ['approve force reason'],
  'GET /admin/services/find': [
    'q',
    'service(id email user(id username display_name name) gb days price refundable refunded status)',
  ],
  'GET /admin/services/:id/live': ['', 'service(Service panel) live:Live err'],
  'POST /admin/services/:id/refund': ['amount', 'amount'],
  'POST /admin/services/:id/toggle': ['enable'],
  'POST /admin/services/:id/renew': ['add_days add_gb'],
  'POST /admin/services/:id/edit': ['gb days reset_traffic'],
  'POST /admin/services/:id/reset': [],
  'POST /admin/services/:id/rotate': [],
  'POST /admin/services/:id/delete': [],
  'GET /admin/audit': ['limit kind before', 'audit(id action target actor at ip)'],
  'GET /admin/finance': [
    'range',
    `period(sales topups orders buyers new_users services_sold tests topup_count refunds) totals(wallet_liability
      all_sales all_topups pending_topups) daily:Day topup_methods(method sum n) top_customers(username name spent
      orders) top_plans(name cnt rev)`,
  ],
  'GET /admin/analytics': ['', 'conversion(testers converted rate) resellers(id username display_name subs sales)'],
  'GET /admin/sales': [
    '',
    `revenue_purchases revenue_topups revenue_7d revenue_30d wallet_total configs_sold configs_active configs_7d
      resellers daily:Day`,
  ],
  'GET /admin/export/:type': [],
  'GET /admin/alerts': ['kind', 'alerts(kind who text created_at seen user_id) total unseen kinds(kind n unseen)'],
  'POST /admin/alerts/seen': [],

  // What is sold
  'GET /admin/plans': [
    '',
    `plans(id title description service_type gb days price reseller_price audience panel_id active tag tag_color
      icon) panels(id name type active) panel_types:PanelType pricing:Any`,
  ],
  'POST /admin/plans': ['PlanForm'],
  'PATCH /admin/plans/:id': ['PlanForm'],
  'DELETE /admin/plans/:id': [],
  'POST /admin/plans/reorder': ['ids'],
  'POST /admin/pricing': [
    `price_regular_gb price_regular_day price_national_gb price_national_day reseller_discount_pct renew_gb_steps
      renew_day_steps renew_discount_pct custom_gb_min custom_gb_max custom_gb_step custom_days`,
  ],
  'GET /admin/discounts': ['', 'codes(id code kind value used_count max_uses expires_at per_user_once active)'],
  'POST /admin/discounts': ['code kind value max_uses expires_days per_user_once'],
  'PATCH /admin/discounts/:id': ['active'],
  'DELETE /admin/discounts/:id': [],
  'GET /admin/store': ['', 'sections:Shelf default_tab services:Card support_user'],
  'GET /admin/svc-cards': [
    '',
    'cards:StoredCard categories rate rate_mode fee_usd quote_days enabled stock:Any codes:Any sold:Any max',
  ],
  'POST /admin/svc-cards/save': ['card at stock', 'card:StoredCard stock:Any', '409 stock:Any'],
  'POST /admin/svc-cards/order': ['ids'],
  'POST /admin/svc-cards/:id/delete': ['', 'card:StoredCard at stock:Any'],
  'GET /admin/svc-codes': [
    'item option',
    `options(id title free sold burned) codes(id code variant created_at) recent(code status order_id variant
      sold_at) variants variant_label`,
  ],
  'POST /admin/svc-codes/add': ['item option variant codes', 'added dup'],
  'POST /admin/svc-codes/:id/delete': [],
  'POST /admin/svc-codes/clear': ['item option', 'removed'],
  'POST /admin/svc-settings': ['fee_usd quote_days enabled'],
  'GET /admin/service-orders': [
    'status q item',
    `orders(Order user_id username display_name pool seen_at usd fee_usd) counts:Any items(id title n) rate
      quote_days rate_mode fee_usd`,
  ],
  'POST /admin/service-orders/:id/progress': [],
  'POST /admin/service-orders/:id/deliver': ['text take'],
  'POST /admin/service-orders/:id/reject': ['reason'],
  'POST /admin/service-orders/:id/refund': ['reason'],
  'POST /admin/service-orders/:id/decline': ['reason'],
  'POST /admin/service-orders/:id/quote': ['note price usd', 'price'],
  'POST /admin/service-orders/:id/note': ['text private', 'notes:Note'],

  // What people see
  'GET /admin/stickers': [
    '',
    'packs(id title kind is_default hidden stickers(id file_path)) users(id username file_path shared)',
  ],
  'POST /admin/sticker-packs': ['title kind', 'pack(id)'],
  'PATCH /admin/sticker-packs/:id': ['title is_default hidden'],
  'DELETE /admin/sticker-packs/:id': [],
  'POST /admin/sticker-packs/reorder': ['ids'],
  'POST /admin/sticker-packs/:id/items': ['files', 'added refused dropped'],
  'DELETE /admin/stickers/:id': [],
  'POST /admin/sticker-packs/import': ['url', 'job'],
  'GET /admin/sticker-packs/import/:job': ['', 'state title done total error added skipped'],
  'POST /admin/user-stickers/:id/share': ['shared', 'shared'],
  'GET /admin/broadcast/audiences': [
    '',
    'reachable counts(all active inactive never) history(title audience channel sent targeted created_at)',
  ],
  'POST /admin/broadcast': ['title body audience channel important dry', 'sent targeted would_send'],
  'POST /admin/app-icons': ['app_icons'],
  'GET /admin/notif-settings': ['', 'Any'],

  // Machines
  'GET /admin/panels': [
    '',
    `panels(id name api_url username sub_sample service_type type active manual_only has_token has_password
      clients) types:PanelType`,
  ],
  'GET /admin/panels/status': ['', 'panels(id status(online error since checkedAt) expiring)'],
  'POST /admin/panels/status/refresh': [],
  'POST /admin/panels/:id/test': ['', 'ok inbounds enabled error'],
  'POST /admin/panels': ['PanelForm'],
  'PATCH /admin/panels/:id': ['PanelForm'],
  'DELETE /admin/panels/:id': [],
  'POST /admin/manual-config': ['user panel_id service_type gb days note', 'for panel sub_url links'],
  'GET /admin/tunnel/status': ['', 'configs pick:TunnelPick running xray frpc family_only active exitIp'],
  'GET /admin/tunnel/pick': ['', 'pick:TunnelPick'],
  'POST /admin/tunnel/pick-test': [],
  'POST /admin/tunnel/stop': [],
  'POST /admin/tunnel/start': ['name'],
  'POST /admin/tunnel/delete': ['name'],
  'POST /admin/tunnel/add': ['name link'],
  'POST /admin/tunnel/autopick': ['on'],
  'POST /admin/tunnel/frpc': ['on', 'family_only'],
  'GET /admin/tunnel/thrift': [
    '',
    `family_only family_reason uses tunnel_family_only panel_poll_tunnel_min tunnel_links_cache_h
      supabase_enabled supabase_via_tunnel`,
  ],
  'GET /admin/transparent/status': ['', 'active keep exit_ip family_only'],
  'POST /admin/transparent/on': ['', 'exit_ip'],
  'POST /admin/transparent/keep': [],
  'POST /admin/transparent/off': [],
  'GET /admin/maint': ['', 'on sections hidden msg'],
  'GET /admin/pro': [
    '',
    `settings:Any stats(pro_active pro_revenue_30d pro_expiring media_bytes call_bytes media_over_free gifts_30d
      subs(active expiring ended) pro_revenue_all) month geo_loaded`,
  ],
  'GET /admin/call-settings': ['', 'turn_gateway intl_video_kbps defaults(intl_video_kbps) turn_ready'],
  'POST /admin/pro/reset-usage': ['what', 'rows'],
  'GET /admin/pro/subscribers': [
    'f q',
    `counts(active expiring ended all) users(id username display_name pro_until days_left periods paid gift_paid
      gift_from last_source last_at) recent(id username display_name source days created_at actor until_at price)
      remind_days`,
  ],
  'GET /admin/tg': ['', 'token_set chat daily_backup proxy auto route'],
  'GET /admin/tg/diag': ['', 'routes(route ok ms error)'],
  'POST /admin/tg/test': [],
  'POST /admin/tg/backup': [],
  'GET /admin/backups': ['', 'backups(name size)'],
  'POST /admin/backups': [],
  'GET /admin/backups/:name': [],
  'GET /admin/backups/supabase': ['', 'enabled last_snapshot(at ok)'],
  'POST /admin/backups/supabase': ['', 'ok error'],
  'GET /admin/move': ['', 'bundle(version size at) db(size at) need unlocked unlocked_s ttl_min'],
  'GET /admin/move/file/:kind': [],
  'POST /admin/move/unlock': ['code auth password', 'ttl_min'],
  'GET /admin/2fa/status': ['', 'enabled'],
  'POST /admin/2fa/setup': ['', 'secret uri'],
  'POST /admin/2fa/enable': ['code'],
  'POST /admin/2fa/disable': ['code'],
}

/** What it tells pages. */
export const TOLD = {
  'message:new': 'message:Message',
  'message:delivered': 'id chat_id upto',
  'message:edited': 'id chat_id text edited_at',
  'message:edited-full': 'message:Message',
  'message:media-updated': 'id chat_id file_path file_size',
  'message:deleted': 'id chat_id',
  'message:burned': 'id',
  'message:opened': 'id at',
  'message:screenshot': 'by',
  'message:pinned': 'chat_id id pinned personal',
  'poll:updated': 'message_id chat_id poll:Poll',
  'reaction:updated': 'id chat_id reactions:Reaction',
  typing: 'chat_id user_id name action',
  presence: 'user_id online last_seen',
  'chat:read': 'chat_id user_id message_id',
  'chat:read:self': 'chat_id message_id!',
  'chat:marked': 'chat_id on',
  'chat:updated': 'chat_id title description! avatar is_public',
  'chat:added': 'title type',
  'chat:removed': 'chat_id reason!removed!deleted',
  'chat:cleared': 'chat_id',
  mention: 'chat_id from message_id',
  'secret:invite': 'SecretChat',
  'secret:ready': 'SecretChat',
  'secret:ttl': 'id ttl',
  'secret:gone': 'id',
  'secret:burned': 'id ids',
  'secret:screenshot': 'by',
  'e2ee:retry': '',
  'e2ee:rekeyed': 'id chat_id enc_key',
  'e2ee:key-changed': 'user_id',
  'scheduled:failed': 'chat_id error',
  'admin:alert': 'title body',
  'wallet:updated': 'amount!',
  'pro:notice': 'kind title body',
  'svc:order': 'Order ev',
  'story:answer': 'story_id',
  'call:incoming': 'from:Caller video room group gcall members:Caller',
  'call:taken': 'room',
  'call:accepted': 'from room gcall intl vkbps',
  'call:joined': 'room video members:InCall ringing:Caller',
  'call:member-joined': 'room user:Caller',
  'call:member-left': 'room user',
  'call:member-away': 'room user',
  'call:member-back': 'room user',
  'call:member-declined': 'room user reason',
  'call:ringing': 'room user:Caller',
  'call:state': 'room from muted cam video',
  'call:signal': 'room from data:Any',
  'call:declined': 'room',
  'call:ended': 'room reason self',
  'call:limit-warn': 'room bytes',
  'call:net': 'room intl vkbps',
}

/** What it reads of what pages tell, and what it acknowledges. */
export const HEARD = {
  'message:send': [
    `chat_id type cid text enc body keys reply_to ttl file_path file_name file_size duration thumb waveform
      view_ttl temp_id forward_of forward_src_id poll story_id`,
    'message:Message error retry_after code',
  ],
  'message:edit': ['id text enc body keys', 'error!'],
  'message:delete': ['id for_everyone'],
  'message:pin': ['id pinned scope', 'error!'],
  'message:delivered': ['message_id'],
  'chat:delivered': ['chats'],
  'chat:read': ['chat_id message_id'],
  'reaction:set': ['id emoji', 'error!'],
  'poll:vote': ['message_id option_ids'],
  typing: ['chat_id action'],
  'client:away': ['away'],
  'call:sync': [],
  'call:invite': ['to video', 'room offline error who'],
  'call:accept': ['to room'],
  'call:decline': ['to room'],
  'call:end': ['to room sid'],
  'call:signal': ['to data'],
  'call:state': ['muted cam video'],
  'call:media': ['room'],
  'call:usage': ['room bytes peers'],
  'call:add': ['to room', 'user:Caller error name'],
  'call:resume': ['room ringing', 'gone elsewhere stillRinging room video members(InCall gcall vid) ringing:Caller'],
} satisfies Record<string, readonly [reads?: string, says?: string]>

/** What its pushes say. */
export const PUSHED = 'call call_end tag from_id title body chat_id svc_order go e eb:Any ek:Any to sn'
